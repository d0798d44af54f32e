import { expect, it } from 'vitest'
import { readText } from './read-text.ts'

it.each([
  ['1 ', 'and we pay ninety five a month', { amount: 'ninety five a month' }],
  ['1st ', 'and we start on the 3rd of May', { date: '3rd of May' }]
])('finds what is paid and when, also behind thousands of other figures: %s', (figure, text, found) => {
  const before = process.cpuUsage()
  expect(readText(`${figure.repeat(15_000)}is what we counted, ${text}`).at(-1)).toMatchObject(found)
  // On a quiet machine it takes about a second. It was up to half a minute.
  expect(process.cpuUsage(before).user / 1e6).toBeLessThan(10)
})
