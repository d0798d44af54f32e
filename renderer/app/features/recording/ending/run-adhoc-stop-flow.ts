import { liveInsightAgentCapture } from '../capture-reports/live-insight-agent-capture.ts'
import { apiErrorTypeOf, tryToEndLocalSession } from '../local-sessions.ts'
import { stopNativeRecording } from '../native-recording.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'
import { isWaitingToRecord } from '../state/native-capture.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { runAsEnding } from '../state/recording-work-store.ts'

interface StopFlow {
  meetingId: string | null
  sessionId: string | null
  onStopped(): void
  onSessionNotFound?(error: unknown): void
}

/** Stops the recording, saves its last words and ends its session. The meeting can be resumed. It fails only when the recording goes on. */
export function runAdhocStopFlow({ meetingId, sessionId, onStopped, onSessionNotFound }: StopFlow): Promise<void> {
  return runAsEnding(async () => {
    // What earlier recordings of the meeting have left keeps nobody waiting.
    const { currentWindowId } = useRecordingStore.getState()
    // The meeting can be recorded again while the last words are still being saved.
    await runAsEnding(() => stopNativeRecording(meetingId), meetingId)
    await drainFinalPersistence(meetingId, currentWindowId)
    if (meetingId && sessionId) liveInsightAgentCapture.pause({ meetingId, sessionId })
    const onRefused = (error: unknown) => apiErrorTypeOf(error) === 'NOT_FOUND' && onSessionNotFound?.(error)
    // What is still to be written down belongs to that session, too.
    if (sessionId && !(meetingId && isWaitingToRecord(meetingId))) await tryToEndLocalSession(sessionId, onRefused)
    onStopped()
  })
}
