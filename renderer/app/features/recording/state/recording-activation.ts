import type { RecordingMode } from '#shared/recording/recording-state.ts'
import { trackRecordingActivationAttempted, type RecordingEntryPoint } from '../analytics/recording-events.ts'

/** Reports that the user wants to record. Answers with the token that ties the events of this attempt together. */
export function beginRecordingActivationAttempt(mode: RecordingMode, entryPoint: RecordingEntryPoint): string {
  const token = generateRecordingActivationToken()
  trackRecordingActivationAttempted({ lifecycle_token: token, mode, entry_point: entryPoint })
  return token
}

function generateRecordingActivationToken(): string {
  return `ract_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 10)}`
}
