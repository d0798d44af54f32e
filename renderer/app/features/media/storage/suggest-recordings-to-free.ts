import type { StoredRecording } from '#shared/media/meeting-recording.ts'
import { storageLevel } from './storage-limit.ts'

/** As many recordings as it takes to get below the warning: those with a second copy first, and of these and the others the oldest. */
export function suggestRecordingsToFree(recordings: StoredRecording[], usedBytes: number, limitGb: number): string[] {
  const sessionIds: string[] = []
  let remaining = usedBytes
  // The sort keeps the order of those that are equal.
  const fromMostExpendable = recordings.toSorted((one, other) => Number(other.hasCopy) - Number(one.hasCopy))
  for (const { sessionId, bytes, busy } of fromMostExpendable) {
    if (storageLevel(remaining, limitGb) === 'ok') break
    if (busy || bytes === 0) continue
    sessionIds.push(sessionId)
    remaining -= bytes
  }
  return sessionIds
}
