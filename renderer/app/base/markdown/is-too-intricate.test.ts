/*
 * Feeds the check one text for each way in which Markdown gets costly, then a long but ordinary
 * report that has to pass.
 */
import { expect, it } from 'vitest'
import { isTooIntricate } from './is-too-intricate.ts'

// The short table stays below the 60 bars of a wide one, but its 60 columns times 303 lines count
// as 18,180 cells, over the limit of 10,000.
it.each([
  ['emphasis that nests', '*a **a\n'.repeat(1000)],
  ['pictures that nest', '![a'.repeat(3000)],
  ['lists that nest', '- > 1. '.repeat(20)],
  ['a table of a thousand columns', '|a'.repeat(1000)],
  ['a short table that gets thousands of cells', `${'|a'.repeat(58)}|\n${'|-'.repeat(58)}|\n${'|a\n'.repeat(300)}`],
  ['brackets that only close', ']'.repeat(20_000)],
  ['a bracket that stays open', `[${'word '.repeat(12_000)}`],
  ['thousands of underlined headings', 'a\n=\n'.repeat(1500)],
  ['lists in lists, again and again', `${'- '.repeat(25)}a\n\n`.repeat(400)],
  ['lines that end the old way', 'a\r'.repeat(10_000)],
  ['tens of thousands of pieces of code', '`a'.repeat(45_000)],
  ['thousands of addresses', 'www.a.b '.repeat(12_000)],
  ['a book', 'word '.repeat(30_000)]
])('does not have %s parsed', (_, text) => expect(isTooIntricate(text)).toBe(true))

it('lets a long report through', () => {
  // One block with 1,200 marks, which uses (1200 / 2000)² = 0.36 of the allowance.
  const table = '| [Tidewell](/accounts/a_1) | **Pilot** | 12,000 | Mara | Mar 4 |\n'.repeat(200)
  const list = '- **Price:** they want _twenty_ seats, see [the call](/meetings/m)\n'.repeat(500)
  expect(isTooIntricate(`# Deals\n\n${table}\n${list}\n${'-'.repeat(80)}`)).toBe(false)
})
