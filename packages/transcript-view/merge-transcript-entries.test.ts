/*
 * Checks which live lines are left out and whose lines count as the user's own.
 */
import { expect, it } from 'vitest'
import { mergeTranscriptEntries } from './merge-transcript-entries.ts'

const saved = (speaker: string | null, text: string) => ({ speaker, text, startTimestampMs: 1e12 })
const live = (text: string, track?: 0 | 1) => ({
  speaker: 'Bo',
  text,
  timestampMs: 0,
  isFinal: true,
  window: track === undefined ? null : { streamId: 's', providerEpoch: 0, track, windowSequence: 1 }
})

it('shows a live line until a sentence with its words is saved', () => {
  // Case and outer spaces are ignored, but the full stop counts. The two equal live lines both
  // stay, as they are compared only with what is saved.
  const entries = mergeTranscriptEntries([saved('Ann', 'Hello there.')], [live(' hello THERE. '), live('Hello there'), live('Hello there')])
  expect(entries.map(({ source, text }) => `${source} ${text}`)).toEqual(['past Hello there.', 'live Hello there', 'live Hello there'])
})

it('knows the user by name in what is saved, and by the microphone in what is live', () => {
  const ownOf = (self: string | null) =>
    mergeTranscriptEntries([saved('Ann', 'a'), saved(null, 'b')], [live('c', 0), live('d', 1), live('e')], self)
      .filter(({ isSelf }) => isSelf)
      .map(({ text }) => text)
  // `Bo` finds no saved line, and the name on a live line does not count: only track 0 makes `c`
  // the user's.
  expect([ownOf('Ann'), ownOf(null), ownOf('Bo')]).toEqual([['a', 'c'], ['c'], ['c']])

  const named = mergeTranscriptEntries([saved('Ann', 'a'), saved('Speaker 1', 'b')], [live('c', 0), live('d', 1)], 'Ann')
  // `c` came in under `Bo` and takes the user's name.
  expect(named.map(({ speaker }) => speaker)).toEqual(['Ann', 'Speaker 1', 'Ann', 'Bo'])
})
