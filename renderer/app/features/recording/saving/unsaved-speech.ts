import type { SpeechOrigin } from '#shared/recording/recording-events.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'
import { changeUnsavedFinals, useRecordingWorkStore } from '../state/recording-work-store.ts'
import { DEFAULT_DRAIN_STALL_MS, finalPersistenceDrain, type DrainOutcome } from './final-persistence-drain.ts'
import { acknowledge } from './persist-final-segment.ts'

/** Has the main process send once more what is not saved. Settles when all of it has come. */
export async function askForUnsavedSpeech(): Promise<void> {
  const { signalReady, recording } = window.desktopBridge
  signalReady()
  // Messages keep their order, so this answer comes after the last sentence.
  await recording.getState()
}

/**
 * Saves what has been said in a meeting, in one recording of it, or at all, and tries once more what was given up: to be awaited
 * before a session is ended. It waits for as long as the backend takes sentences. What is left after that stays in the main
 * process; it answers "refused" when the backend has said no to all of that.
 */
export async function drainFinalPersistence(meetingId?: string | null, windowId?: string | null): Promise<DrainOutcome | 'refused'> {
  const isAwaited = (origin: SpeechOrigin) => (!meetingId || origin.meetingId === meetingId) && (!windowId || origin.windowId === windowId)
  const unsaved = () => [...useRecordingWorkStore.getState().unsavedFinals].filter(([, { final }]) => isAwaited(final.origin))
  if (unsaved().length === 0) return 'drained'

  let isOver = false
  const attempts = askForUnsavedSpeech()
    .then(() => finalPersistenceDrain.whenDrained(isAwaited))
    .catch((error: unknown) => console.warn('[Recording] Failed to ask for unsaved speech:', error))
    .finally(() => (isOver = true))
  for (let before = unsaved(); ; before = unsaved()) {
    await withTimeout(attempts, DEFAULT_DRAIN_STALL_MS).catch(() => undefined)
    const left = new Map(unsaved())
    if (left.size === 0) return 'drained'
    if (isOver || before.every(([key]) => left.has(key)))
      return [...left.values()].every(({ failure }) => failure === 'refused') ? 'refused' : 'timed_out'
  }
}

/** The user gives up what the backend never took of a meeting, as by deleting that. */
export function discardUnsavedSpeech(meetingId: string): void {
  changeUnsavedFinals((unsaved) => {
    for (const [key, { final }] of unsaved) {
      if (final.origin.meetingId !== meetingId) continue
      acknowledge(final)
      unsaved.delete(key)
    }
  })
}
