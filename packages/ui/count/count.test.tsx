/*
 * Checks that the text on the chip and the name read aloud tell the same number, after rounding,
 * clamping and grouping.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { Count, type CountProps } from './count.tsx'

afterEach(cleanup)

// The last row expects commas, so it holds where the default locale groups digits as English does.
it.each<[CountProps, string, string]>([
  [{ value: 2.9 }, '2', 'Count: 2'],
  [{ value: -4 }, '0', 'Count: 0'],
  [{ value: 3, of: 10.5 }, '3/10', 'Count: 3 of 10'],
  [{ value: 12345 }, '12345', 'Count: 12345'],
  [{ value: 12345, of: 20000, grouped: true }, '12,345/20,000', 'Count: 12,345 of 20,000']
])('%o reads %s', (props, text, name) => {
  render(<Count {...props} />)
  const count = screen.getByRole('status')
  expect([count.textContent, count.getAttribute('aria-label')]).toEqual([text, name])
})
