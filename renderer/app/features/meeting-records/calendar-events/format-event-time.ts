import dayjs, { type Dayjs } from 'dayjs'
import type { CalendarEvent } from '#packages/openapi-client/operations/index.ts'
import { processEventDates } from './event-dates.ts'

/** The long time text of an event, such as "Dec 21, 3:00 PM - 4:30 PM". */
export function formatEventTime(startsAt: string, endsAt: string, isAllDay: boolean | null = false): string {
  const { startTime, endTime } = processEventDates(startsAt, endsAt, isAllDay)
  return formatEventTimeDisplay(startTime, endTime, isAllDay)
}

function formatEventTimeDisplay(start: Dayjs, end: Dayjs, isAllDay: boolean | null): string {
  const isOneDay = start.isSame(end, 'day')
  if (isAllDay)
    return isOneDay ? `${start.format('MMM D, YYYY')} (All day)` : `${start.format('MMM D')} - ${end.format('MMM D, YYYY')} (Multi-day)`
  if (isOneDay) return `${start.format('MMM D, h:mm A')} - ${end.format('h:mm A')}`
  return [start, end].map((time) => time.format('MMM D, YYYY [at] h:mm A')).join(' - ')
}

/** The short time text of an event, for a row under the heading of its day. */
export function formatEventTimeText(event: Pick<CalendarEvent, 'starts_at' | 'ends_at' | 'is_all_day_event'>): string {
  if (!event.is_all_day_event) return formatCompactTimeRange(event.starts_at, event.ends_at)
  const { startTime, endTime } = processEventDates(event.starts_at ?? '', event.ends_at ?? '', true)
  return endTime.isAfter(startTime) ? 'Multi-day' : 'All day'
}

/** Such as "3 – 4 PM" or "11:30 AM – 12:15 PM"; empty unless both times are known. */
export function formatCompactTimeRange(startsAt: string | null | undefined, endsAt: string | null | undefined): string {
  const [start, end] = [dayjs(startsAt || null), dayjs(endsAt || null)]
  if (!start.isValid() || !end.isValid()) return ''
  const clock = (time: Dayjs) => time.format(time.minute() === 0 ? 'h' : 'h:mm')
  const startMarker = start.format('A') === end.format('A') ? '' : start.format(' A')
  return `${clock(start)}${startMarker} – ${clock(end)} ${end.format('A')}`
}
