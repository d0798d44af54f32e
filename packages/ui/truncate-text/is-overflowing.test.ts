/*
 * Checks the overflow decision on plain objects, which will do because only four size fields are
 * read.
 */
import { expect, it } from 'vitest'
import { isOverflowing } from './is-overflowing.ts'

const box = (scrollWidth: number, scrollHeight: number) => ({ clientWidth: 100, clientHeight: 20, scrollWidth, scrollHeight }) as Element

// With the default tolerance of 1, 101 > 101 is false and 102 > 101 is true.
it.each([
  [box(101, 21), {}, false],
  [box(102, 20), {}, true],
  [box(100, 22), {}, true],
  [box(102, 20), { axis: 'y' as const }, false],
  [box(102, 20), { tolerance: 2 }, false]
])('takes %o with %o for overflowing: %s', (element, options, expected) => {
  expect(isOverflowing(element, options)).toBe(expected)
})
