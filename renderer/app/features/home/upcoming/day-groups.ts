import dayjs, { type Dayjs } from 'dayjs'
import { endOfEvent, eventItemsOf, startOfEvent, type DisplayItem, type EventItem } from './display-items.ts'

const UPCOMING_EVENTS_PER_PAGE = 5

export interface DayGroup {
  /** The local day, such as "2025-03-07". */
  key: string
  weekday: string
  dateLabel: string
  isToday: boolean
  events: EventItem[]
}

/** The events of one page. Where the page that is asked for does not exist, it is the nearest one. */
export function paginateUpcomingEvents(items: DisplayItem[], requestedPage: number, pageSize = UPCOMING_EVENTS_PER_PAGE) {
  const events = eventItemsOf(items)
  const pageCount = Math.max(1, Math.ceil(events.length / pageSize))
  const page = Math.min(Math.max(requestedPage, 0), pageCount - 1)
  return { events: events.slice(page * pageSize, (page + 1) * pageSize), page, pageCount, totalEvents: events.length }
}

/** Sorts events into days. One that began earlier and still lasts belongs to today. There is always at least one group. */
export function groupUpcomingEventsByDay(items: EventItem[], { includeEmptyToday = false, now = dayjs() } = {}): DayGroup[] {
  const today = now.startOf('day')
  const groups = new Map<number, DayGroup>()
  for (const item of items) {
    const [start, end] = [startOfEvent(item.event.data), endOfEvent(item.event.data)]
    const beganEarlier = start.isBefore(today)
    if (!start.isValid() || (beganEarlier && +end <= +today)) continue
    const day = beganEarlier && end.isValid() ? today : start.startOf('day')
    if (!groups.has(+day)) groups.set(+day, toDayGroup(day, today))
    groups.get(+day)!.events.push(item)
  }
  const days = [...groups.values()].sort((one, other) => one.key.localeCompare(other.key))
  const lacksToday = includeEmptyToday ? !groups.has(+today) : days.length === 0
  return lacksToday ? [toDayGroup(today, today), ...days] : days
}

function toDayGroup(day: Dayjs, today: Dayjs): DayGroup {
  return {
    key: day.format('YYYY-MM-DD'),
    weekday: day.format('ddd'),
    dateLabel: day.format('MMM D'),
    isToday: day.isSame(today),
    events: []
  }
}
