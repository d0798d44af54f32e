/*
 * Checks the two pure helpers behind the header and the keyboard: how a way of labels is
 * shortened, and where a key moves the highlight.
 */
import { expect, it } from 'vitest'
import { breadcrumbSegments, nextHighlighted } from './navigation.ts'

/**
 * It has 35 characters, above both the limit of 15 for shortening and that of 20 for a tooltip.
 */
const long = 'A label of more than twenty letters'

it.each([
  [['Account'], [{ text: 'Account' }]],
  [
    ['Account', long],
    [{ text: 'Account' }, { text: long, tooltip: long }]
  ],
  [
    ['Account', 'Owner', 'Team'],
    [{ text: '...' }, { text: 'Owner' }, { text: 'Team' }]
  ],
  [
    ['Account', long, long],
    [{ text: '...' }, { text: 'A label of more...', tooltip: long }, { text: long }]
  ]
])('shortens the way %j', (labels, segments) => {
  // toEqual ignores properties that are undefined, so a segment without a tooltip matches an
  // object that has only a text.
  expect(breadcrumbSegments(labels)).toEqual(segments)
})

// Nothing is highlighted at -1.
it.each([
  ['ArrowDown', -1, 1],
  ['ArrowUp', -1, undefined],
  ['Home', 3, 1],
  ['End', -1, 3],
  ['ArrowDown', 1, 3],
  ['ArrowUp', 3, 1],
  ['ArrowUp', 1, undefined],
  ['ArrowDown', 3, undefined],
  ['a', 1, undefined]
])('%s moves the highlight from %i to %s, past disabled options', (key, from, to) => {
  // Only 1 and 3 are enabled. ArrowDown from 3 starts at 4, finds it disabled and runs off the
  // end, which gives undefined.
  const options = [true, false, true, false, true].map((disabled, value) => ({ value, label: String(value), disabled }))
  expect(nextHighlighted(options, from, key)).toBe(to)
})
