import dayjs from 'dayjs'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { startOfMeeting } from './start-of-meeting.ts'

/** A local calendar day, such as "2025-03-07", with its meetings. */
export type MeetingDay = [day: string, meetings: MeetingEntry[]]

/** Sorts meetings into days, the latest first unless told otherwise. Within a day they keep their order. */
export function groupMeetingsByDate(meetings: readonly MeetingEntry[], order: 'asc' | 'desc' = 'desc'): MeetingDay[] {
  const days = new Map<string, MeetingEntry[]>()
  for (const meeting of meetings) {
    // A meeting without a start is only just being made.
    const day = dayjs(startOfMeeting(meeting.data) ?? undefined).format('YYYY-MM-DD')
    days.set(day, [...(days.get(day) ?? []), meeting])
  }
  const direction = order === 'asc' ? 1 : -1
  return [...days].sort(([one], [other]) => direction * one.localeCompare(other))
}
