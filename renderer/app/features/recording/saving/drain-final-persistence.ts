import { withTimeout } from '../../../base/time/with-timeout.ts'
import { useRecordingWorkStore } from '../state/recording-work-store.ts'
import { DEFAULT_DRAIN_STALL_MS, finalPersistenceDrain, type DrainOutcome } from './final-persistence-drain.ts'

/** Has the main process send once more what is not saved. Settles when all of it has come. */
export async function askForUnsavedSpeech(): Promise<void> {
  const { signalReady, recording } = window.desktopBridge
  signalReady()
  // Messages keep their order, so this answer comes after the last sentence.
  await recording.getState()
}

/**
 * Saves what has been said in a meeting, or in all of them, and tries once more what was given up: to be awaited before a
 * session is ended. It waits for as long as the backend takes sentences. What is left after that stays in the main process.
 */
export async function drainFinalPersistence(meetingId?: string | null): Promise<DrainOutcome> {
  const unsaved = () => useRecordingWorkStore.getState().unsavedFinals
  const isSaved = () => ![...unsaved().values()].some((meeting) => !meetingId || meeting === meetingId)
  if (isSaved()) return 'drained'

  let isOver = false
  const attempts = askForUnsavedSpeech()
    .then(() => finalPersistenceDrain.whenDrained())
    .catch((error: unknown) => console.warn('[Recording] Failed to ask for unsaved speech:', error))
    .finally(() => (isOver = true))
  for (let before = [...unsaved().keys()]; ; before = [...unsaved().keys()]) {
    await withTimeout(attempts, DEFAULT_DRAIN_STALL_MS).catch(() => undefined)
    if (isSaved()) return 'drained'
    if (isOver || before.every((key) => unsaved().has(key))) return 'timed_out'
  }
}
