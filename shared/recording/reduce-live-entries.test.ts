/*
 * Replays short scripts of speech pieces through `reduceLiveEntries` and compares the texts of the
 * lines that remain. `speech` turns each token into an event, so a whole conversation fits in one
 * string of a table row.
 */
import { expect, it } from 'vitest'
import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { LiveTranscriptEntry } from '../windows/live-transcript.ts'
import { reduceLiveEntries } from './reduce-live-entries.ts'

/** "a3" is the final of window 3 on the microphone, "b3…" a partial on the other track, "a3@1" is of epoch 1, "x" has no window. */
function speech(text: string): RealtimeTranscriptEvent {
  // A token that doesn't match leaves the destructuring an empty array, so `track` is undefined
  // and the window becomes null.
  const [, track, sequence, epoch = 0] = /^([ab])(\d+)(?:@(\d))?/.exec(text) ?? []
  return {
    segment: { id: text, speaker: 'Ann', text, startTime: 0, endTime: 1, isHost: false, words: [] },
    isPartial: text.endsWith('…'),
    window: track ? { streamId: 's', providerEpoch: Number(epoch), track: track === 'a' ? 0 : 1, windowSequence: Number(sequence) } : null
  }
}

// In "a9… a0@1…" the newer epoch wins although its sequence is lower.
it.each([
  ['x… y', 'y'],
  ['x y…', 'x y…'],
  ['a3… a5… a4…', 'a5…'],
  ['a5 a5… a4…', 'a5'],
  ['a5 b1 a6…', 'a5 b1 a6…'],
  ['a9… a0@1…', 'a0@1…'],
  ['a1… b1… a2…', 'a2… b1…'],
  ['a1… b1… a1', 'b1… a1'],
  ['a2… a1', 'a2… a1'],
  ['a1 a2 a1', 'a1 a2'],
  ['a0@1 a7', 'a0@1 a7']
])('%s shows as %s', (spoken, shown) => {
  const entries = spoken.split(' ').reduce<readonly LiveTranscriptEntry[]>((lines, text) => reduceLiveEntries(lines, speech(text)), [])
  expect(entries.map(({ text }) => text).join(' ')).toBe(shown)
})
