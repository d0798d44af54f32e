/*
 * Checks the long and the short time text of the same events, and what the short one says when the
 * end is missing.
 */
import { expect, it } from 'vitest'
import { formatEventTime, formatEventTimeText } from './format-event-time.ts'

// An all-day end is exclusive: Dec 21 to Dec 23 covers two days, the 21st and 22nd. Its offset is
// ignored, as only the date part is read.
it.each([
  ['2025-12-21T15:00', '2025-12-21T16:30', false, 'Dec 21, 3:00 PM - 4:30 PM', '3 – 4:30 PM'],
  ['2025-12-21T11:30', '2025-12-21T12:15', false, 'Dec 21, 11:30 AM - 12:15 PM', '11:30 AM – 12:15 PM'],
  ['2025-12-31T23:00', '2026-01-01T01:00', false, 'Dec 31, 2025 at 11:00 PM - Jan 1, 2026 at 1:00 AM', '11 PM – 1 AM'],
  ['2025-12-21T00:00:00+14:00', '2025-12-22T00:00:00+14:00', true, 'Dec 21, 2025 (All day)', 'All day'],
  ['2025-12-21T00:00:00Z', '2025-12-23T00:00:00Z', true, 'Dec 21 - Dec 22, 2025 (Multi-day)', 'Multi-day']
])('writes %s to %s in its long and its short form', (starts_at, ends_at, is_all_day_event, long, short) => {
  expect(formatEventTime(starts_at, ends_at, is_all_day_event)).toBe(long)
  expect(formatEventTimeText({ starts_at, ends_at, is_all_day_event })).toBe(short)
})

it('makes up no end for an event without one', () => {
  expect(formatEventTimeText({ starts_at: '2025-12-21T15:00' })).toBe('')
  // The missing end becomes an invalid date, which is not after the start, so the event counts as
  // one day.
  expect(formatEventTimeText({ starts_at: '2025-12-21', is_all_day_event: true })).toBe('All day')
})
