/*
 * Checks the limit of 6000 characters to the character, and which lines the excerpts of a longer
 * transcript keep.
 */
import { expect, it } from 'vitest'
import { assembleTranscript } from './assemble-transcript.ts'

/** Lines of 99 characters that begin with their number. */
const numbered = (count: number) => Array.from({ length: count }, (_, index) => ({ speaker: `${index}`.padEnd(3), text: 'x'.repeat(94) }))

it('gives up to 6000 characters whole', () => {
  const text = 'x'.repeat(6000 - 'Unknown: \nAnn: Hi'.length)
  // The labels, the line break and "Hi" take 17 characters, so the text has 5983. One more
  // character makes 6001, which brings in the excerpt mark.
  expect(assembleTranscript([{ text }, { speaker: 'Ann', text: 'Hi' }])).toBe(`Unknown: ${text}\nAnn: Hi`)
  expect(assembleTranscript([{ text }, { speaker: 'Ann', text: 'Hi!' }])).toBe(`Unknown: ${text}\n[...]\nAnn: Hi!`)
})

it('gives the beginning, the middle and the end of a longer one', () => {
  const excerpts = assembleTranscript(numbered(200)).split('\n[...]\n')
  const numbers = excerpts.map((excerpt) => excerpt.split('\n').map((line) => parseInt(line)))
  expect(numbers.map((lines) => [lines[0], lines.at(-1)])).toEqual([
    [0, 19],
    [90, 109],
    [180, 199]
  ])
})
