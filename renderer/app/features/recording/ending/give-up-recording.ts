import { isUnanswered } from '../../../base/session/is-network-error.ts'
import { growingDelay } from '../../../base/time/growing-delay.ts'
import { wait } from '../../../base/time/wait.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { isLookupableMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { endLocalSession, findOwnLocalSession } from '../local-sessions.ts'
import { stopNativeRecording } from '../native-recording.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'

/** The user does not want an interrupted recording to go on. Its session is ended when the backend can be reached again. */
export async function giveUpRecording(meetingId: string | null, userId: string): Promise<void> {
  await stopNativeRecording(meetingId)
  // Whoever writes down what was said ends that session first.
  const { interruption } = useRecordingStore.getState()
  if (!isLookupableMeetingId(meetingId) || (interruption?.isOver && interruption.meetingId === meetingId)) return
  for (let attempt = 0; ; attempt++) {
    await drainFinalPersistence(meetingId)
    // Whoever resumes the meeting meanwhile ends that session first, and has one of their own.
    if (useActiveRecordingStore.getState().meetingId === meetingId) return
    try {
      const sessionId = await findOwnLocalSession(meetingId, userId)
      if (sessionId) await endLocalSession(sessionId)
      // The meeting's status and its active session have changed.
      return invalidateMeetingCaches()
    } catch (error) {
      if (!isUnanswered(error)) return
    }
    await wait(growingDelay(attempt))
  }
}
