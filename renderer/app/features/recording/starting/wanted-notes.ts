import type { LocalNoteDraft } from '../../notes/drafts/local-note-draft.ts'
import { nextStopSignal } from '../native-recording.ts'

const stops = new WeakMap<LocalNoteDraft, AbortSignal>()

/** The user has pressed the button that records this note, just now or when the signal was taken. */
export function wantRecordingOf(draft: LocalNoteDraft, stop = nextStopSignal()): void {
  stops.set(draft, stop)
}

/** Aborts when nobody wants the note to be recorded any more: until its button is pressed again, opening it only shows it. */
export function stopSignalOf(draft: LocalNoteDraft): AbortSignal {
  const stop = stops.get(draft) ?? nextStopSignal()
  stops.set(draft, stop)
  return stop
}
