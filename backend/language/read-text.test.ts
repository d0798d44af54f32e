import { expect, it } from 'vitest'
import { readText } from './read-text.ts'

it('finds what is paid a month, also behind thousands of other figures', () => {
  const before = process.cpuUsage()
  expect(readText(`${'1 '.repeat(10_000)}is what we counted, and we pay ninety five a month`).at(-1)?.amount).toBe('ninety five a month')
  // On a quiet machine it takes about a second. It was half a minute.
  expect(process.cpuUsage(before).user / 1e6).toBeLessThan(10)
})
