import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'

/** Shows the recording of this activation as stopped. A newer one is left alone, also while it is only starting. */
export function endLiveState(activation?: number): void {
  if (!useRecordingStore.getState().setRecordingEnded(activation)) return
  const active = useActiveRecordingStore.getState()
  if (active.status === 'recording') active.clearRecording()
}
