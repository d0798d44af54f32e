import { isRecordingLive, useRecordingStore, type RecordingStoreState } from './recording-store.ts'

/** Whether this device is recording the meeting at this moment. */
export function isNativeCaptureActiveFor(meetingId: string): boolean {
  return isCapturing(useRecordingStore.getState(), meetingId)
}

/** Whether the meeting's recording broke off and is going to go on by itself. */
export function isWaitingToGoOn(meetingId: string): boolean {
  const { interruption } = useRecordingStore.getState()
  return interruption?.meetingId === meetingId && interruption.waitsFor !== null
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
