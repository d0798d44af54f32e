import type { CalendarEventEntry } from '#packages/openapi-client/operations/index.ts'
import { CALENDAR_EVENT, eventsBetween, fetchCalendarEventsApi, MEETING_RELATIONSHIP, meetingField } from './calendar-events-api.ts'
import type { EligibleEventSnapshot } from './likely-meeting.ts'
import { parseTime } from './parse-time.ts'

const FETCH_LOOKAHEAD_MS = 10 * 60_000

export interface UpcomingEvent extends EligibleEventSnapshot {
  /** Whether a bot takes part in the meeting for the user. */
  hasActiveBot: boolean
  /** When the meeting was left, if the user was in it. A colleague's end says nothing of the user's. */
  leftAtMs?: number
}

/** The user's meetings that go on now or begin in a few minutes, the earliest first. */
export async function fetchUpcomingEvents(userId: string): Promise<UpcomingEvent[]> {
  const now = Date.now()
  const { list_data } = await fetchCalendarEventsApi({
    filter_spec: eventsBetween(userId, now, now + FETCH_LOOKAHEAD_MS),
    sorting_spec: { primary_object_identifier: CALENDAR_EVENT, ordered_sorters: [{ field: { path: ['starts_at'] }, order: 'asc' }] },
    ordered_object_fields: ['meeting_url', 'has_active_bot', 'meeting_status', 'ended_at', 'attendee_user_id_list'].map(meetingField),
    cursor: { page_index: 1, page_size: 20 }
  })
  const events = new Map<string, UpcomingEvent>()
  for (const event of list_data.flatMap((entry) => readEvent(entry, userId)))
    if (!events.has(event.eventId)) events.set(event.eventId, event)
  return [...events.values()]
}

/** Empty for an event that can't be a meeting of the user's. */
function readEvent({ data, related_records }: CalendarEventEntry, userId: string): UpcomingEvent[] {
  const meeting = related_records?.[MEETING_RELATIONSHIP]?.[0]?.data
  const startsAtMs = parseTime(data.starts_at)
  if (!data.meeting_id || data.is_all_day_event || meeting?.meeting_status === 'canceled' || startsAtMs === undefined) return []
  return [
    {
      eventId: data.id,
      meetingId: data.meeting_id,
      startsAtMs,
      endsAtMs: parseTime(data.ends_at),
      title: data.title ?? '',
      conferencingProvider: data.conferencing_provider ?? undefined,
      meetingUrl: meeting?.meeting_url ?? undefined,
      hasActiveBot: meeting?.has_active_bot ?? false,
      leftAtMs: meeting?.attendee_user_id_list?.includes(userId) ? parseTime(meeting.ended_at) : undefined
    }
  ]
}
