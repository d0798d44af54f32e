import { growingDelay } from '../../../base/time/growing-delay.ts'
import { wait } from '../../../base/time/wait.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { isLookupableMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { endLocalSession, findOwnLocalSession, isRefusedForGood } from '../local-sessions.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'
import { pressOn } from '../starting/presses.ts'
import { isWaitingToRecord } from '../state/native-capture.ts'
import { useRecordingStore } from '../state/recording-store.ts'

/** A recording was interrupted, and does not go on. Its session is ended when the backend can be reached again. */
export async function endLeftSession(meetingId: string, userId: string): Promise<void> {
  if (!isLookupableMeetingId(meetingId)) return
  for (let attempt = 0; ; attempt++) {
    if (attempt > 0) await wait(growingDelay(attempt - 1))
    await drainFinalPersistence(meetingId)
    // A start that is under way can still come to nothing.
    if (pressOn(meetingId)) continue
    // A new recording of the meeting, or one that writes down what was said, ends that session first, and has its own.
    if (isRecordingWanted(meetingId)) return
    try {
      const sessionId = await findOwnLocalSession(meetingId, userId)
      // That may be known only now.
      if (isRecordingWanted(meetingId)) continue
      if (sessionId) await endLocalSession(sessionId)
      // The meeting's status and its active session have changed.
      return invalidateMeetingCaches()
    } catch (error) {
      if (isRefusedForGood(error)) return
    }
  }
}

/** Whether the meeting is recorded here, is about to be, or has words that are still to be written down. */
export function isRecordingWanted(meetingId: string): boolean {
  return pressOn(meetingId) !== undefined || isWaitingToRecord(meetingId) || useRecordingStore.getState().meetingId === meetingId
}
