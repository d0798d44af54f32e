import { isRecordingLive, useRecordingStore, type RecordingStoreState } from './recording-store.ts'

/** Whether this device is recording the meeting at this moment. */
export function isNativeCaptureActiveFor(meetingId: string): boolean {
  return isCapturing(useRecordingStore.getState(), meetingId)
}

/** Whether the meeting's recording broke off or could not start, and is going to record by itself. */
export function isWaitingToRecord(meetingId: string): boolean {
  return useRecordingStore.getState().interruption?.meetingId === meetingId
}

/** Whether this device is recording the meeting, as a live value. */
export function useIsNativeCaptureActiveFor(meetingId: string | undefined): boolean {
  return useRecordingStore((recording) => meetingId !== undefined && isCapturing(recording, meetingId))
}

/** Whether it is recording any meeting. */
export function isNativeCaptureActive(recording: RecordingStoreState): boolean {
  return isRecordingLive(recording) || recording.isReconnecting
}

function isCapturing(recording: RecordingStoreState, meetingId: string): boolean {
  return recording.meetingId === meetingId && isNativeCaptureActive(recording)
}
