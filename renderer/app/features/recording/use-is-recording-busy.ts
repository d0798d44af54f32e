import { useActiveRecordingStore } from './state/active-recording-store.ts'
import { isNativeCaptureActive } from './state/native-capture.ts'
import { useRecordingReplacementStore } from './state/recording-replacement-store.ts'
import { useRecordingStore } from './state/recording-store.ts'
import { useRecordingWorkStore } from './state/recording-work-store.ts'

/**
 * Whether the app must not be restarted now: a recording is being started, is running or waits for something, or has not yet
 * written down, saved and finished all that it heard. What the backend refuses can wait on the disk for the next start.
 */
export function useIsRecordingBusy(): boolean {
  const isWaiting = useRecordingReplacementStore(({ pending }) => pending !== null)
  const isStarting = useActiveRecordingStore(({ status }) => status === 'starting')
  const isRunning = useRecordingStore((recording) => isNativeCaptureActive(recording) || recording.interruptions.length > 0)
  const isFinishing = useRecordingWorkStore(
    ({ endings, unsavedFinals }) =>
      endings.length > 0 || [...unsavedFinals.values()].some(({ final, failure }) => failure !== 'refused' || !final.origin.isOnDisk)
  )
  return isWaiting || isStarting || isRunning || isFinishing
}
