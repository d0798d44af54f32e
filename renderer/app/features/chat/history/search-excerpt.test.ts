/*
 * Checks where a message is cut around its match, and on which sides the dots go.
 */
import { expect, it } from 'vitest'
import { extractSearchExcerpt } from './search-excerpt.ts'

const x = (count: number) => 'x'.repeat(count)

it.each([
  [`${x(300)}A.b${x(197)}`, `...${x(40)}A.b${x(160)}...`],
  [`${x(10)}a.b`, `${x(10)}a.b`],
  [`a.b${x(161)}`, `a.b${x(160)}...`],
  [`${x(300)}axb`, `${x(200)}...`]
])('cuts a message around its match: %#', (text, excerpt) => {
  // The blanks around the query do not count, and its dot stands for a dot only, so "axb" is no
  // match.
  expect(extractSearchExcerpt(text, ' a.b ')).toBe(excerpt)
})
