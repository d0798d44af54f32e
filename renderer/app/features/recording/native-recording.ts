import { START_WITHDRAWN_MESSAGE, type RecordingStartRequest } from '#shared/recording/recording-state.ts'
import { useActiveRecordingStore } from './state/active-recording-store.ts'

let nextStop = new AbortController()

/** Aborts when the user next stops recording, or records something. A start takes it before it waits for anything. */
export function nextStopSignal(): AbortSignal {
  return nextStop.signal
}

/** What was pressed before is carried out, or not wanted any more. */
function endPresses(): void {
  nextStop.abort()
  nextStop = new AbortController()
}

/** Has the main process record. It is no failure when the user stops it before it has started. */
export async function startNativeRecording({
  meetingId,
  mode,
  keyterms,
  meetingTitle,
  sessionId
}: RecordingStartRequest): Promise<'started' | 'stopped'> {
  const answer = await window.desktopBridge.recording.startRecording(meetingId, mode, keyterms, meetingTitle, sessionId)
  if (answer.success) {
    endPresses()
    return 'started'
  }
  if (answer.error === START_WITHDRAWN_MESSAGE) return 'stopped'
  throw new Error(answer.error || 'Failed to start recording')
}

/** Has the main process stop what runs or starts. It fails only when the microphone is still open afterwards. */
export async function stopNativeRecording(): Promise<void> {
  endPresses()
  useActiveRecordingStore.getState().clearStarting()
  const { recording } = window.desktopBridge
  const answer = await recording.stopRecording()
  if (!answer.success && (await recording.getState()).isRecording) throw new Error(answer.error || 'Failed to stop the active recording')
}
