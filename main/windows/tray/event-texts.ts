/*
 * Turns a calendar event and the present time into the short texts of the tray: relative starts,
 * time left, time ranges, day headings and the status title. Times are read through `eventTimes`,
 * which gives undefined for what cannot be parsed. The caller passes `now`, so that texts built
 * together agree with each other. Days and clock times are those of the local time zone.
 */
import type { MenuBarCalendarEvent } from '#shared/windows/menu-bar-snapshot.ts'
import { eventTimes } from './event-times.ts'
import { textWidthUnits, truncateToWidth } from './text-width.ts'

const MINUTE_MS = 60_000
const MINUTES_A_DAY = 24 * 60
const STATUS_TITLE_WINDOW_MS = 60 * MINUTE_MS
const MAX_STATUS_TITLE_LENGTH = 24
const MAX_SUBLABEL_WIDTH_UNITS = 42

export function formatDuration(totalMinutes: number): string {
  const [hours, minutes] = [Math.floor(totalMinutes / 60), totalMinutes % 60]
  if (hours === 0) return `${minutes}m`
  return minutes === 0 ? `${hours}h` : `${hours}h ${minutes}m`
}

export function compactRelativeStart(event: MenuBarCalendarEvent, now: number): string {
  const { start = now, end } = eventTimes(event)
  if (isRunning(start, end, now)) return 'now'
  // Rounded up, so a meeting 20 seconds off reads "in 1m" and not "in 0m".
  const minutesAhead = Math.max(1, Math.ceil((start - now) / MINUTE_MS))
  if (minutesAhead < MINUTES_A_DAY) return `in ${formatDuration(minutesAhead)}`
  // Reached only from 1440 minutes on. At 9:00, a start at 8:00 the next day is still "in 23h",
  // while one at 10:00 is "tomorrow".
  if (start < dayAfter(now).setHours(23, 59, 59, 999)) return 'tomorrow'
  return new Date(start).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })
}

export function verboseRelativeStart(event: MenuBarCalendarEvent, now: number): string {
  const text = compactRelativeStart(event, now)
  if (text === 'now') return 'Happening now'
  if (text === 'tomorrow') return 'Tomorrow'
  return text.startsWith('in ') ? `Starts ${text}` : text
}

export function ongoingRemainingHeading(event: MenuBarCalendarEvent, now: number): string | undefined {
  const { start, end } = eventTimes(event)
  // Undefined tells the caller to use another heading. An all-day event gets none, as it would
  // only count down to midnight.
  if (event.isAllDay || start === undefined || end === undefined || !isRunning(start, end, now)) return undefined
  return `Ends in ${formatDuration(Math.ceil((end - now) / MINUTE_MS))}`
}

export function formatTimeRange(event: MenuBarCalendarEvent): string {
  if (event.isAllDay) return 'All day'
  const { start, end } = eventTimes(event)
  if (start === undefined) return ''
  return end === undefined ? formatTime(start) : `${formatTime(start)} – ${formatTime(end)}`
}

export function formatEventSublabel(event: MenuBarCalendarEvent): string {
  const range = formatTimeRange(event)
  const location = event.location?.trim()
  if (!location) return range
  // Without a readable start the range is empty, and the location then stands alone without a dot
  // before it.
  const prefix = range && `${range} · `
  return prefix + truncateToWidth(location, MAX_SUBLABEL_WIDTH_UNITS - textWidthUnits(prefix))
}

/** Equal for events that start on the same day. */
export function dayKey(event: MenuBarCalendarEvent): string {
  return startOf(event).toDateString()
}

export function dayHeading(event: MenuBarCalendarEvent, now: number): string {
  // An event that began on an earlier day matches neither test and gets its weekday and date.
  if (dayKey(event) === new Date(now).toDateString()) return 'Today'
  if (dayKey(event) === dayAfter(now).toDateString()) return 'Tomorrow'
  return startOf(event).toLocaleDateString(undefined, { weekday: 'long', month: 'short', day: 'numeric' })
}

export function truncateStatusTitle(title: string): string {
  // The ellipsis counts towards the 24: 23 characters are kept, and a space left at the cut is
  // dropped.
  return title.length > MAX_STATUS_TITLE_LENGTH ? `${title.slice(0, MAX_STATUS_TITLE_LENGTH - 1).trimEnd()}…` : title
}

/** Names an event that is running or about to start; empty for any other. */
export function buildMenuBarStatusTitle(event: MenuBarCalendarEvent | undefined, now: number): string {
  if (!event) return ''
  const { start, end } = eventTimes(event)
  if (start === undefined) return ''
  // `start >= now` keeps out events that are over, whose negative distance would pass the test for
  // the hour.
  const isNear = isRunning(start, end, now) || (start >= now && start - now <= STATUS_TITLE_WINDOW_MS)
  return isNear ? `${truncateStatusTitle(event.title)} · ${compactRelativeStart(event, now)}` : ''
}

function isRunning(start: number, end: number | undefined, now: number): boolean {
  // The start belongs to the event and the end does not, so of two meetings back to back only the
  // second runs at the moment of change.
  return start <= now && (end === undefined || end > now)
}

function startOf(event: MenuBarCalendarEvent): Date {
  // Falls back to the epoch so that the day functions get a valid date even without a start.
  return new Date(eventTimes(event).start ?? 0)
}

/** By the calendar: a day on which the clocks change has not 24 hours. */
function dayAfter(now: number): Date {
  const date = new Date(now)
  // `setDate` carries over the end of a month: the day after 31 January is 1 February.
  date.setDate(date.getDate() + 1)
  return date
}

function formatTime(time: number): string {
  return new Date(time).toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit' })
}
