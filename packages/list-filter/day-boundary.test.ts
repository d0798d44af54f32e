/*
 * Checks that a time stamp or relative date moves to the end of its day that the operator compares
 * with, and that other values stay as they are.
 */
import { describe, expect, it } from 'vitest'
import { atDayBoundary } from './day-boundary.ts'

describe('atDayBoundary', () => {
  // Built from local time, as the code sets local hours, so the test holds in any time zone.
  const noon = new Date(2025, 2, 5, 12).toISOString()
  const start = new Date(2025, 2, 5).toISOString()
  const end = new Date(2025, 2, 5, 23, 59, 59, 999).toISOString()
  const today = { filter_value_type: 'relative_date', unit: 'DAY', offset: 0 }

  it.each([
    ['LT', start, 'START'],
    ['GTE', start, 'START'],
    ['GT', end, 'END'],
    ['LTE', end, 'END']
  ])('compares with the right end of the day for %s', (operator, instant, boundary) => {
    // Whichever instant of the day was chosen, the operator alone decides the result.
    for (const chosen of [start, noon, end]) expect(atDayBoundary(chosen, operator)).toBe(instant)
    for (const chosen of ['START', 'END']) expect(atDayBoundary({ ...today, boundary: chosen }, operator)).toEqual({ ...today, boundary })
  })

  // EQ asks for no end of a day, and the other three values are not full time stamps.
  it.each([
    ['EQ', noon],
    ['GT', 12],
    ['GT', '2025-03-05'],
    ['LT', '12']
  ])('leaves other values alone: %s %s', (operator, value) => {
    expect(atDayBoundary(value, operator)).toBe(value)
  })
})
