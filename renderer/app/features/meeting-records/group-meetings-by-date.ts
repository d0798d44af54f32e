import dayjs from 'dayjs'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'

/** A local calendar day, such as "2025-03-07", with its meetings. */
export type MeetingDay = [day: string, meetings: MeetingEntry[]]

/**
 * Sorts meetings into the days for which they were planned, the latest first unless told otherwise. One that began on an earlier day
 * stands there, and not in the future. Within a day they keep their order.
 */
export function groupMeetingsByDate(meetings: readonly MeetingEntry[], order: 'asc' | 'desc' = 'desc'): MeetingDay[] {
  const days = new Map<string, MeetingEntry[]>()
  for (const meeting of meetings) {
    const { starts_at, started_at } = meeting.data
    // One without a start is only just being made.
    const [day = localDay()] = [starts_at, started_at].flatMap((time) => (time ? localDay(time) : [])).sort()
    days.set(day, [...(days.get(day) ?? []), meeting])
  }
  const direction = order === 'asc' ? 1 : -1
  return [...days].sort(([one], [other]) => direction * one.localeCompare(other))
}

function localDay(time?: string): string {
  return dayjs(time).format('YYYY-MM-DD')
}
