import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { useOwnRecordingsStore } from '../state/own-recordings-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'

/** Shows the recording of this activation as stopped. A newer one is left alone, also while it is only starting. */
export function endLiveState(activation?: number): void {
  const { meetingId, status, setRecordingEnded } = useRecordingStore.getState()
  if (!setRecordingEnded(activation)) return
  // What was only written down later says nothing about how the recording itself ended.
  if (meetingId && status !== 'processing') useOwnRecordingsStore.getState().noteEnd(meetingId)
  const active = useActiveRecordingStore.getState()
  if (active.status === 'recording') active.clearRecording()
}
