import { useRecordingStore, type RecordingStoreState } from './recording-store.ts'

/** Whether this device is recording the meeting at this moment. */
export function isNativeCaptureActiveFor(meetingId: string): boolean {
  return isCapturing(useRecordingStore.getState(), meetingId)
}

/** The same as a live value. */
export function useIsNativeCaptureActiveFor(meetingId: string | undefined): boolean {
  return useRecordingStore((recording) => meetingId !== undefined && isCapturing(recording, meetingId))
}

function isCapturing(recording: RecordingStoreState, meetingId: string): boolean {
  const { status, isReconnecting } = recording
  return recording.meetingId === meetingId && (status === 'recording' || status === 'synced' || isReconnecting)
}
