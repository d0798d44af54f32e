import { translate } from '#packages/i18n/index.ts'
import type { RecordingState } from '#shared/recording/recording-state.ts'
import { wait } from '../../../base/time/wait.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { transcriptionDiagnostics } from '../telemetry/transcription-diagnostics.ts'

const READY_RESTORE_TIMEOUT_MS = 5000
const STATE_ATTEMPTS = 3
const STATE_RETRY_DELAY_MS = 500

/** Takes over what the main process knows of the recording, as after a reload. It never fails. */
export async function restoreRecordingState(leaving: AbortSignal): Promise<void> {
  const { activationSequence, setFailed } = useRecordingStore.getState()
  // A late answer knows nothing of a recording that the user has started meanwhile.
  const isWanted = () => !leaving.aborted && useRecordingStore.getState().activationSequence === activationSequence
  for (let attempt = 1; isWanted(); attempt++) {
    try {
      const state = await window.desktopBridge.recording.getState()
      if (isWanted()) adopt(state)
      return
    } catch (error) {
      console.error('Failed to get initial recording state:', error)
      if (attempt === STATE_ATTEMPTS) return setFailed(translate('desktop:recording.stateUnknown', 'Could not load recording state'), 'ipc')
      await wait(STATE_RETRY_DELAY_MS)
    }
  }
}

function adopt(state: RecordingState): void {
  const { currentWindowId, startedAt, currentMeetingId, recordingMode, sessionId } = state
  const recording = useRecordingStore.getState()
  if (state.isRecording && currentWindowId && startedAt && recordingMode) {
    transcriptionDiagnostics.prepareCapture(currentMeetingId, currentWindowId)
    recording.setRecordingStarted(currentWindowId, startedAt, currentMeetingId, recordingMode)
    recording.setTranscriptQuiet(currentWindowId, state.isTranscriptQuiet)
    recording.setReconnecting(state.isReconnecting)
    if (sessionId) recording.setSessionSynced(sessionId)
    if (state.isOver) recording.setProcessingStarted()
  } else {
    recording.setRecordingEnded()
    if (sessionId) recording.restorePendingPersistence(sessionId, recordingMode)
  }
  // Last, since a start and an end both empty them.
  recording.restoreEpochWatermarks(state.epochWatermarks)
}

/** Lets the main process send what it holds, once the page knows the recording or has waited long enough. */
export async function signalReadyWhenRestored(restored: Promise<void>, leaving: AbortSignal): Promise<void> {
  await withTimeout(restored, READY_RESTORE_TIMEOUT_MS).catch(() =>
    console.warn('[useRecordingIpcListeners] Signalling ready without restored recording state')
  )
  if (!leaving.aborted) window.desktopBridge.signalReady()
}

/** Tells the main process the page's session, now and whenever it changes. Answers with the way to stop that. */
export function startSessionIdentityMirror(): () => void {
  const push = (sessionId: string | null) =>
    void window.desktopBridge.recording
      .noteLocalSessionId(sessionId)
      .catch((error: unknown) => console.warn('[useRecordingIpcListeners] Failed to mirror session identity to main:', error))
  push(useRecordingStore.getState().sessionId)
  return useRecordingStore.subscribe(({ sessionId }, before) => {
    if (sessionId !== before.sessionId) push(sessionId)
  })
}
