import { useIsNativeCaptureActiveFor } from './native-capture.ts'
import { useShownRecording } from './use-shown-recording.ts'

/** Whether this device records a meeting, or is about to. */
export function useCaptureState(meetingId: string | null): { isRecording: boolean; isStarting: boolean } {
  const shown = useShownRecording()
  return {
    isRecording: useIsNativeCaptureActiveFor(meetingId ?? undefined),
    isStarting: shown.status === 'starting' && meetingId !== null && shown.meetingId === meetingId
  }
}
