import { meetingDetectionService } from '../../meetings/detection/meeting-detection-service.ts'
import { recordingService } from '../../recording/recording-service.ts'

/** An app can let go of the microphone in mid-call, and a screen stays shared for a moment longer. */
const CALM_AFTER_CALL_MS = 30_000

let lastCallAt = -Infinity

/** The notices about meetings keep the detection running for as long as somebody is signed in. */
export function watchCalls(): void {
  meetingDetectionService.on('update', ({ pollAt, processes }) => {
    if (processes.length > 0) lastCallAt = pollAt
  })
}

/** Whether the user is in a meeting, and may be showing their screen. */
export function isInCall(): boolean {
  const { isRecording, isInterrupted } = recordingService.getState()
  return isRecording || isInterrupted || Date.now() - lastCallAt < CALM_AFTER_CALL_MS
}
