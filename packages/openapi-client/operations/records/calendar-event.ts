import type { RecordEntry } from '#packages/list-filter/index.ts'
import type { MeetingEntry, MeetingParticipant } from './meeting.ts'

export interface CalendarEvent {
  id: string
  /** The meeting made from the event. */
  meeting_id?: string | null
  user_id?: string | null
  /** The same for all copies of one event in the calendars of its participants. */
  group_key?: string | null
  title?: string | null
  /** Of an all-day event only the date counts, and its end is the day after the last one. */
  starts_at: string
  ends_at?: string | null
  is_all_day_event?: boolean | null
  location?: string | null
  /** The event's page at the calendar's provider. */
  html_link?: string | null
  conferencing_provider?: string | null
  /** Holds the meeting's link under one of several names. */
  conferencing_details?: Record<string, unknown> | null
  participants?: MeetingParticipant[] | null
}

export type CalendarEventEntry = RecordEntry<CalendarEvent, { user_calendar_event__to__meeting?: MeetingEntry[] }>
