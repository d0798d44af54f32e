/*
 * Checks range selection with a letter per chat: d can't be selected, so checking b to e adds only
 * b, c and e.
 */
import { expect, it } from 'vitest'
import { applyRangeSelection } from './selection.ts'

it.each([
  ['b', 'b', 'e', true, 'bce'],
  ['abcde', 'e', 'b', false, 'a'],
  ['x', 'x', 'e', true, 'xe']
])('with %s selected, a range from %s to %s set to %s leaves %s', (before, anchor, target, checked, after) => {
  const selection = applyRangeSelection(new Set(before), 'abcde'.split(''), new Set('abce'), anchor, target, checked)
  expect(selection).toEqual(new Set(after))
})
