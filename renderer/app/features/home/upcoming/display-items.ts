import dayjs, { type Dayjs } from 'dayjs'
import type { CalendarEvent, CalendarEventEntry, MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { getEventDateForSorting } from '../../meeting-records/calendar-events/event-dates.ts'
import { TERMINAL_MEETING_STATUSES } from '../lists/recorded-meetings.ts'

export interface EventItem {
  type: 'event'
  event: CalendarEventEntry
  key: string
}

interface Divider {
  type: 'divider'
  /** Its label. */
  date: string
  key: string
}

export type DisplayItem = Divider | EventItem

/** The events that are still to come, in the order in which they are shown, each group behind its divider. */
export function buildDisplayItems(events: CalendarEventEntry[], nowMs: number, capturedMeetingId?: string | null): DisplayItem[] {
  const now = dayjs(nowMs)
  const upcoming = events
    .filter((event) => !hasEventEnded(event.data, now) && !isRecordedEventPastUpcomingMidpoint(event, nowMs, capturedMeetingId))
    .map((event) => ({ event, isNow: isEventHappeningNow(event.data, nowMs), start: startOfEvent(event.data) }))
    .sort((one, other) => Number(other.isNow) - Number(one.isNow) || sortingTime(one.start) - sortingTime(other.start))

  const items: DisplayItem[] = []
  let lastDividerKey: string | undefined
  for (const { event, isNow, start } of upcoming) {
    const divider = isNow ? dividerOf('Happening now', 'happening-now') : dividerOfDay(start, now)
    if (divider.key !== lastDividerKey) items.push(divider)
    lastDividerKey = divider.key
    items.push({ type: 'event', event, key: event.data.id })
  }
  return items
}

export function eventItemsOf(items: DisplayItem[]): EventItem[] {
  return items.filter((item) => item.type === 'event')
}

/** The meeting that was made from an event. */
export function meetingOfEvent(event: CalendarEventEntry): MeetingEntry | undefined {
  return event.related_records?.user_calendar_event__to__meeting?.[0]
}

/** Not valid where the event has none. */
export function startOfEvent({ starts_at, is_all_day_event }: CalendarEvent): Dayjs {
  return getEventDateForSorting(starts_at ?? '', is_all_day_event)
}

/** Not valid where the event has none. That of an all-day event is the midnight after its last day. */
export function endOfEvent({ ends_at, is_all_day_event }: CalendarEvent): Dayjs {
  return getEventDateForSorting(ends_at ?? '', is_all_day_event)
}

export function isEventHappeningNow(event: CalendarEvent, nowMs: number): boolean {
  return !event.is_all_day_event && +startOfEvent(event) <= nowMs && nowMs <= +endOfEvent(event)
}

function hasEventEnded(event: CalendarEvent, now: Dayjs): boolean {
  return event.is_all_day_event ? +endOfEvent(event) <= +now.startOf('day') : +endOfEvent(event) < +now
}

/** A meeting that stands among the past ones already leaves the upcoming ones when half of its time is over. */
function isRecordedEventPastUpcomingMidpoint(event: CalendarEventEntry, nowMs: number, capturedMeetingId?: string | null): boolean {
  const meeting = meetingOfEvent(event)?.data
  if (event.data.is_all_day_event || !meeting?.is_recorded || meeting.id === capturedMeetingId) return false
  const [start, end] = [+startOfEvent(event.data), +endOfEvent(event.data)]
  const isAmongPast = TERMINAL_MEETING_STATUSES.includes(meeting.meeting_status ?? '') && (Boolean(meeting.ended_at) || nowMs > end)
  return end > start && isAmongPast && nowMs >= start + (end - start) / 2
}

function sortingTime(start: Dayjs): number {
  return start.isValid() ? +start : Number.MAX_SAFE_INTEGER
}

function dividerOfDay(start: Dayjs, now: Dayjs): Divider {
  if (start.isBefore(now.endOf('day'))) return dividerOf('Today', 'today')
  if (start.isBefore(now.add(1, 'day').endOf('day'))) return dividerOf('Tomorrow', 'tomorrow')
  return dividerOf(start.format('ddd, MMM D'), start.format('YYYY-MM-DD'))
}

function dividerOf(label: string, name: string): Divider {
  return { type: 'divider', date: label, key: `divider-${name}` }
}
