/*
 * Checks both kinds of time and their absence. 3,725,000 ms give 62:05, since hours are not split
 * off; the pattern for the date leaves room for the locale.
 */
import { expect, it } from 'vitest'
import { formatTranscriptEntryForCopy } from './format-transcript.ts'

it.each([
  [59_999, 'Ann', /^\[0:59\] Ann: Hi$/],
  [3_725_000, 'Ann', /^\[62:05\] Ann: Hi$/],
  [new Date(2027, 0, 5, 10, 7).getTime(), null, /^\[10.07.*\] Hi$/],
  [-1, '', /^Hi$/],
  [NaN, 'Ann', /^Ann: Hi$/]
])('copies a line at %d by %s', (at, speaker, copied) => {
  expect(formatTranscriptEntryForCopy({ at, speaker, text: 'Hi', source: 'live', isFinal: true, isSelf: false })).toMatch(copied)
})
