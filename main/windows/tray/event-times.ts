import type { MenuBarCalendarEvent } from '#shared/windows/menu-bar-snapshot.ts'

export function eventTimestamp(value: string | null | undefined): number | undefined {
  const time = value ? Date.parse(value) : NaN
  return Number.isFinite(time) ? time : undefined
}

/** Of an all-day event only the dates count: it runs from midnight to midnight wherever the user is. */
export function eventTimes({ startsAt, endsAt, isAllDay }: MenuBarCalendarEvent): { start: number | undefined; end: number | undefined } {
  const read = (text: string | null) => eventTimestamp(isAllDay ? text?.replace(/^(\d{4}-\d\d-\d\d).*/, '$1T00:00') : text)
  return { start: read(startsAt), end: read(endsAt) }
}
