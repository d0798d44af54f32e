/*
 * Runs short spoken sequences through the live line reducer, then feeds 1500 repeatable
 * pseudo-random events to both the reducer and a LiveEntryList. The reducer's answer is the
 * measure for the list, in its lines as well as in whether anything changed.
 */
import { expect, it } from 'vitest'
import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { LiveTranscriptEntry } from '#shared/windows/live-transcript.ts'
import { LiveEntryList } from './live-entry-list.ts'
import { reduceLiveEntries } from '#shared/recording/reduce-live-entries.ts'

/** "a3" is the final of window 3 on the microphone, "b3…" a partial on the other track, "a3@1" is of epoch 1, "x" has no window. */
function speech(text: string, streamId = 's'): RealtimeTranscriptEvent {
  // Only the start of the text is matched, so "a12@1 96…" still gives track 0, epoch 1 and window
  // 12.
  const [, track, sequence, epoch = 0] = /^([ab])(\d+)(?:@(\d))?/.exec(text) ?? []
  return {
    segment: { id: text, speaker: 'Ann', text, startTime: 0, endTime: 1, isHost: false, words: [] },
    isPartial: text.endsWith('…'),
    window: track ? { streamId, providerEpoch: Number(epoch), track: track === 'a' ? 0 : 1, windowSequence: Number(sequence) } : null
  }
}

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

it('keeps the same lines as the reducer, in whatever order speech comes', () => {
  let seed = 1
  // The full state stays in seed and only the remainder is handed out, so each run draws the same
  // numbers. From seed 1 the first state is 48271, and below(12) gives 7.
  const below = (limit: number) => (seed = (seed * 48_271) % 2_147_483_647) % limit
  const list = new LiveEntryList()
  let expected: readonly LiveTranscriptEntry[] = []

  for (let step = 0; step < 1500; step++) {
    // Window numbers rise by one every eight steps with a jitter of 0 to 3, so step 80 draws from
    // 10 to 13. That makes repeats and late arrivals common.
    const name = below(12) === 0 ? 'x' : `${'ab'[below(2)]}${(step >> 3) + below(4)}@${below(20) === 0 ? 0 : 1}`
    const next = speech(`${name} ${step}${below(3) ? '…' : ''}`, `stream-${step >> 8}`)
    const before = { shown: list.entries, expected }
    expected = reduceLiveEntries(expected, next)
    // The reducer hands back the very same array when it refuses speech, so identity stands for
    // "no change".
    expect(list.add(next)).toBe(expected !== before.expected)
    expect(list.entries === before.shown).toBe(expected === before.expected)
    if (step % 600 === 599) {
      list.dropPending()
      expected = expected.filter(({ isFinal }) => isFinal)
    }
    expect(list.entries.map(({ text }) => text).join()).toBe(expected.map(({ text }) => text).join())
  }
})
