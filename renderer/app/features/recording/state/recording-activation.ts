import type { RecordingMode } from '#shared/recording/recording-state.ts'
import { reportEvent } from '#packages/openapi-client/index.ts'

/** Where the user asked for a recording. */
export type RecordingEntryPoint = 'notification' | 'upcoming_list' | 'dock'

/** Reports that the user wants to record. Answers with the token that ties the events of this attempt together. */
export function beginRecordingActivationAttempt(mode: RecordingMode, entryPoint: RecordingEntryPoint): string {
  const token = generateRecordingActivationToken()
  reportEvent('recording_activation', 'attempted', { lifecycle_token: token, mode, entry_point: entryPoint })
  return token
}

function generateRecordingActivationToken(): string {
  return `ract_${Date.now().toString(36)}${Math.random().toString(36).slice(2, 10)}`
}
