import { START_WITHDRAWN_MESSAGE, type RecordingStartRequest } from '#shared/recording/recording-state.ts'
import { drainFinalPersistence } from './saving/unsaved-speech.ts'
import { endPress, isNext, pressOn, stopPress } from './starting/presses.ts'

/**
 * Has the main process record. It is no failure when it is stopped before it has started: then nothing runs, and what was said until the
 * stop is saved.
 */
export async function startNativeRecording({
  meetingId,
  mode,
  keyterms,
  meetingTitle,
  sessionId
}: RecordingStartRequest): Promise<'started' | 'stopped'> {
  const { recording } = window.desktopBridge
  const press = pressOn(meetingId)
  const answer = await recording.startRecording(meetingId, mode, keyterms, meetingTitle, sessionId)
  if (answer.success) {
    // Another meeting can have been pressed since.
    if (!(pressOn(meetingId) ?? press)?.isOver) return 'started'
    // The Stop came just when it began, and its last words may be still to come. It does not mean what was pressed since.
    if (!meetingId || !isNext(meetingId)) await recording.stopRecording(meetingId ?? undefined)
  } else if (answer.error !== START_WITHDRAWN_MESSAGE) throw new Error(answer.error || 'Failed to start recording')
  endPress(pressOn(meetingId))
  await drainFinalPersistence(meetingId)
  return 'stopped'
}

/**
 * Has the main process stop this meeting's recording, or whichever has the microphone, whether it runs, starts or waits. It sees to it that
 * what was said is written down. It fails only when the microphone is still open afterwards.
 */
export async function stopNativeRecording(meetingId?: string | null): Promise<void> {
  stopPress(meetingId)
  const { recording } = window.desktopBridge
  const answer = await recording.stopRecording(meetingId ?? undefined)
  if (!answer.success && (await recording.getState()).isRecording) throw new Error(answer.error || 'Failed to stop the active recording')
}
