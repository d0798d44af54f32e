/*
 * Pins the edges of the age and day labels against a clock held at noon on 15 June 2026.
 */
import dayjs from 'dayjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { formatChatDateForGroup, formatRelativeDate, inferDateGroup } from './chat-dates.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 5, 15, 12) }))
afterEach(() => void vi.useRealTimers())

it('tells an age in few letters', () => {
  const ago = (unit: 'second' | 'day') => (count: number) => formatRelativeDate(dayjs().subtract(count, unit).toISOString())
  // The -300 lies five minutes ahead and still gives 5m, since the age is taken without its sign.
  expect([59, 60, 3599, 3600, 86_399, -300].map(ago('second'))).toEqual(['now', '1m', '59m', '1h', '23h', '5m'])
  // 364 days give 12mo, as a month counts 30 days.
  expect([1, 7, 29, 30, 364, 800].map(ago('day'))).toEqual(['1d', '1w', '4w', '1mo', '12mo', '2y'])
})

it('dates a chat by the day it falls on', () => {
  const times = ['2026-06-15T11:55', '2026-06-14T15:07', '2026-03-04T09:00', '']
  expect(times.map(inferDateGroup)).toEqual(['Today', 'Yesterday', 'Older', 'Older'])
  expect(times.map((time) => formatChatDateForGroup(time))).toEqual(['5m', '3:07 PM', 'Mar 4', ''])
})
