import type { RecordingInterruption } from '#shared/recording/recording-events.ts'
import { isRecordingLive, useRecordingStore, type RecordingStoreState } from './recording-store.ts'

/** Whether this device is recording the meeting at this moment. */
export function isNativeCaptureActiveFor(meetingId: string): boolean {
  return isCapturing(useRecordingStore.getState(), meetingId)
}

/** What the meeting's recording waits for, be it only to write down what was said. */
export function interruptionOf(
  meetingId: string | null,
  { interruptions }: RecordingStoreState = useRecordingStore.getState()
): RecordingInterruption | undefined {
  return interruptions.find((interruption) => interruption.meetingId === meetingId)
}

export function isWaitingToRecord(meetingId: string): boolean {
  return interruptionOf(meetingId) !== undefined
}

/** Whether what is said could not be written down now, whenever its recording ends. */
export function isRecordingOffline({ isReconnecting, interruptions }: RecordingStoreState = useRecordingStore.getState()): boolean {
  return isReconnecting || interruptions.some(({ waitsFor }) => waitsFor === 'connection')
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
