import type { StoredRecording } from '#shared/media/meeting-recording.ts'
import { storageLevel } from './storage-limit.ts'

/** The first recordings that can be deleted, as many as it takes to get below the warning. */
export function suggestRecordingsToFree(recordings: StoredRecording[], usedBytes: number, limitGb: number): string[] {
  const sessionIds: string[] = []
  let remaining = usedBytes
  for (const { sessionId, bytes, busy } of recordings) {
    if (storageLevel(remaining, limitGb) === 'ok') break
    if (busy || bytes === 0) continue
    sessionIds.push(sessionId)
    remaining -= bytes
  }
  return sessionIds
}
