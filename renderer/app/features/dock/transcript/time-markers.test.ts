/*
 * Checks where transcript time markers fall, writing whole transcripts as short strings.
 */
import { expect, it } from 'vitest'
import { timeMarkerIndexes } from './time-markers.ts'

/** "A3" is a sentence of A in the third minute. */
function markersOf(lines: string, source: 'past' | 'live' = 'past'): number[] {
  const entries = lines
    .split(' ')
    .map((line) => ({ speaker: line[0], at: Number(line.slice(1)) * 60_000, text: '', source, isFinal: true, isSelf: false }))
  return [...timeMarkerIndexes(entries)]
}

it('marks a change of speaker at most every two minutes', () => {
  // A10 has the same speaker as A5. B15 is marked, A16 comes one minute after it, and B17 two,
  // which is enough.
  expect(markersOf('A5 A10 B15 A16 B17')).toEqual([2, 4])
})

it('starts counting again where the time jumps back', () => {
  // B3 restarts the count at 3, so A4 is too soon and B5 is due.
  expect(markersOf('A10 B3 A4 B5')).toEqual([3])
})

it('marks nothing among live lines', () => {
  expect(markersOf('A0 B5', 'live')).toEqual([])
})
