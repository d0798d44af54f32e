import { stopNativeRecording } from '../native-recording.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { useRecordingWorkStore } from '../state/recording-work-store.ts'
import { until } from '../state/until.ts'
import { endLiveState } from './end-live-state.ts'
import { runAdhocStopFlow } from './run-adhoc-stop-flow.ts'

/**
 * Ends a running, starting or waiting recording the normal way. Settles when all that was said is saved, as far as that is possible now.
 * The rest is kept for the user's return.
 */
export async function finishRecording(): Promise<void> {
  const { pending, cancel } = useRecordingReplacementStore.getState()
  cancel()
  const isStarting = pending !== null || useActiveRecordingStore.getState().status === 'starting'
  if (isStarting || useRecordingStore.getState().currentWindowId === null) {
    await stopNativeRecording()
    await until(useRecordingWorkStore, ({ endings }) => endings.length === 0)
  }

  const { currentWindowId, meetingId, sessionId, activationSequence } = useRecordingStore.getState()
  if (currentWindowId === null) await drainFinalPersistence()
  else await runAdhocStopFlow({ meetingId, sessionId, onStopped: () => endLiveState(activationSequence) })
  await until(useRecordingWorkStore, ({ endings }) => endings.length === 0)
}
