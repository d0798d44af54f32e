import { isUnanswered } from '../../../base/session/is-network-error.ts'
import { growingDelay } from '../../../base/time/growing-delay.ts'
import { wait } from '../../../base/time/wait.ts'
import { endLocalSession } from '../local-sessions.ts'
import { stopNativeRecording } from '../native-recording.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'

/** The user does not want an interrupted recording to go on. Its session is ended when the backend can be reached again. */
export async function giveUpRecording(meetingId: string | null, sessionId: string | null): Promise<void> {
  await stopNativeRecording()
  if (!sessionId) return
  for (let attempt = 0; ; attempt++) {
    await drainFinalPersistence(meetingId)
    try {
      return await endLocalSession(sessionId)
    } catch (error) {
      // Whoever resumes the meeting meanwhile ends the session first.
      if (!isUnanswered(error)) return
    }
    await wait(growingDelay(attempt))
  }
}
