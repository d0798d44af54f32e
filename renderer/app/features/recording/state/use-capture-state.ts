import { useActiveRecordingStore } from './active-recording-store.ts'
import { useIsNativeCaptureActiveFor } from './native-capture.ts'

/** Whether this device records a meeting, or is about to. */
export function useCaptureState(meetingId: string | null): { isRecording: boolean; isStarting: boolean } {
  return {
    isRecording: useIsNativeCaptureActiveFor(meetingId ?? undefined),
    isStarting: useActiveRecordingStore((active) => active.status === 'starting' && meetingId !== null && active.meetingId === meetingId)
  }
}
