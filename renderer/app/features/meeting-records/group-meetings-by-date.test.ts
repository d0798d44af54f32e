/*
 * Checks the order of the day groups in both directions, and that meetings within a day keep their
 * given order.
 */
import { expect, it } from 'vitest'
import { groupMeetingsByDate } from './group-meetings-by-date.ts'

const at = (id: string, starts_at: string | null, started_at: string | null = null) => ({ data: { id, starts_at, started_at } })
/**
 * "a" stays before "c" although it begins later, and "d", without a planned start, is grouped by
 * when it really started.
 */
const meetings = [
  at('a', '2025-03-07T10:00:00'),
  at('b', '2025-03-09T09:00:00'),
  at('c', '2025-03-07T08:00:00'),
  at('d', null, '2025-03-08T08:00:00')
]
const grouped = (order?: 'asc') =>
  groupMeetingsByDate(meetings, order).map(([day, ofDay]) => [day, ofDay.map(({ data }) => data.id).join()])

it('begins with the latest day, or the earliest, and leaves each day as it is', () => {
  const days = [
    ['2025-03-09', 'b'],
    ['2025-03-08', 'd'],
    ['2025-03-07', 'a,c']
  ]
  expect(grouped()).toEqual(days)
  expect(grouped('asc')).toEqual(days.reverse())
})
