/*
 * Words a meeting's time in two ways, a short one with relative days and a long one with the full
 * range. Both return an empty text without a start, and both take the current time as a parameter,
 * so that a fixed one can be passed.
 */
import dayjs, { type Dayjs } from 'dayjs'
import { getEventDateForSorting, processEventDates } from '../../meeting-records/calendar-events/event-dates.ts'

const TIME = 'h:mm A'

export interface MeetingSchedule {
  startsAt?: string | null
  endsAt?: string | null
  isAllDay?: boolean | null
}

/** When a meeting begins, such as "Today · 3:05 PM". */
export function formatMeetingTriggerSchedule({ startsAt, isAllDay }: MeetingSchedule, now = dayjs()): string {
  if (!startsAt) return ''
  const start = getEventDateForSorting(startsAt, isAllDay)
  return `${formatMeetingTriggerDate(start, now)} · ${isAllDay ? 'All day' : start.format(TIME)}`
}

/**
 * Compares calendar days, not hours. The year appears only when it is not the current one.
 */
function formatMeetingTriggerDate(date: Dayjs, now: Dayjs): string {
  if (date.isSame(now, 'day')) return 'Today'
  if (date.isSame(now.subtract(1, 'day'), 'day')) return 'Yesterday'
  if (date.isSame(now.add(1, 'day'), 'day')) return 'Tomorrow'
  return date.format(date.isSame(now, 'year') ? 'MMM D' : 'MMM D, YYYY')
}

/** From when to when it lasts, such as "Thu, Mar 5 · 3:05 PM–4:00 PM". */
export function formatMeetingHeaderSchedule({ startsAt, endsAt, isAllDay }: MeetingSchedule, now = dayjs()): string {
  if (!startsAt) return ''
  const start = getEventDateForSorting(startsAt, isAllDay)
  const end = endsAt ? processEventDates(startsAt, endsAt, isAllDay).endTime : undefined
  // The start alone decides on the year, for both ends: seen from 2026, a meeting from Dec 31,
  // 2025 to Jan 1, 2026 shows both years.
  const date = (day: Dayjs) => day.format(start.isSame(now, 'year') ? 'ddd, MMM D' : 'ddd, MMM D, YYYY')
  const endsOnOtherDay = end !== undefined && !end.isSame(start, 'day')

  if (isAllDay) return `${date(start)}${endsOnOtherDay ? `–${date(end)}` : ''} · All day`
  const from = `${date(start)} · ${start.format(TIME)}`
  if (!end) return from
  return `${from}–${endsOnOtherDay ? `${date(end)} · ` : ''}${end.format(TIME)}`
}
