/*
 * Checks the short and the long wording of a meeting's time against one fixed moment.
 */
import dayjs from 'dayjs'
import { expect, it } from 'vitest'
import { formatMeetingHeaderSchedule, formatMeetingTriggerSchedule } from './meeting-schedule.ts'

/**
 * Ten past midnight, so a meeting 40 minutes earlier is already "Yesterday": calendar days count,
 * not spans of 24 hours.
 */
const now = dayjs('2026-03-05T00:10')

// An all-day end is exclusive: March 9 to 11 reads as March 9–10. The +14:00 row keeps its written
// date.
it.each([
  ['2026-03-04T23:30', null, false, 'Yesterday · 11:30 PM', 'Wed, Mar 4 · 11:30 PM'],
  ['2026-03-05T15:05', '2026-03-05T16:00', false, 'Today · 3:05 PM', 'Thu, Mar 5 · 3:05 PM–4:00 PM'],
  ['2026-03-06T00:00:00+14:00', '2026-03-07T00:00:00+14:00', true, 'Tomorrow · All day', 'Fri, Mar 6 · All day'],
  ['2026-03-09T00:00:00Z', '2026-03-11T00:00:00Z', true, 'Mar 9 · All day', 'Mon, Mar 9–Tue, Mar 10 · All day'],
  ['2025-12-31T23:00', '2026-01-01T01:00', false, 'Dec 31, 2025 · 11:00 PM', 'Wed, Dec 31, 2025 · 11:00 PM–Thu, Jan 1, 2026 · 1:00 AM'],
  [null, null, false, '', '']
])('says when a meeting from %s to %s is', (startsAt, endsAt, isAllDay, trigger, line) => {
  expect(formatMeetingTriggerSchedule({ startsAt, endsAt, isAllDay }, now)).toBe(trigger)
  expect(formatMeetingHeaderSchedule({ startsAt, endsAt, isAllDay }, now)).toBe(line)
})
