/*
 * Checks the emoji filter with small made-up emoji: which fields it searches, that case and outer
 * blanks don't matter, and that the limit applies before the sorting.
 */
import { expect, it } from 'vitest'
import { filterEmojis } from './emoji-search.ts'

const emoji = (name: string, tags: string[] = []) => ({ name, shortcodes: [`${name}_code`], tags })
const namesFor = (query: string, emojis: ReturnType<typeof emoji>[]) => filterEmojis({ query, emojis }).map(({ name }) => name)

it('finds emoji by name, short code and tag, in the order of their names', () => {
  const emojis = [emoji('tada', ['Party']), emoji('balloon', ['party']), emoji('cat')]
  expect([' PARTY ', 'cat_c', 'dog'].map((query) => namesFor(query, emojis))).toEqual([['balloon', 'tada'], ['cat'], []])
})

// The emoji "a" would sort first but stands at place 101, so it is cut off.
it('takes the first hundred of the list before it sorts', () => {
  const names = namesFor('', [...Array.from({ length: 100 }, (_, index) => emoji(`z${index}`)), emoji('a')])
  expect([names.length, names.includes('a')]).toEqual([100, false])
})
