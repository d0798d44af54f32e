import type { CalendarEvent } from '#packages/openapi-client/operations/index.ts'
import { getSession } from '../../core/session/stored-session.ts'
import { eventsBetween, fetchCalendarEventsApi, MEETING_RELATIONSHIP, meetingField } from './calendar-events-api.ts'
import { parseTime } from './parse-time.ts'

const LOOKBACK_MS = 2 * 60 * 60_000
const LOOKAHEAD_MS = 15 * 60_000

/** Finds the event of the user's calendar that a meeting belongs to, among those around now. */
export async function findCalendarEventForMeeting(
  meetingId: string,
  { withMeetingUrl = false } = {}
): Promise<{ event: CalendarEvent; meetingUrl: string | undefined } | undefined> {
  const session = getSession()
  if (!session) return undefined
  const now = Date.now()
  const { list_data } = await fetchCalendarEventsApi({
    filter_spec: eventsBetween(session.userId, now - LOOKBACK_MS, now + LOOKAHEAD_MS),
    ...(withMeetingUrl && { ordered_object_fields: [meetingField('meeting_url')] }),
    cursor: { page_index: 1, page_size: 50 }
  })
  const entry = list_data.find(({ data }) => data.meeting_id === meetingId && !data.is_all_day_event)
  if (!entry) return undefined
  const url = entry.related_records?.[MEETING_RELATIONSHIP]?.[0]?.data.meeting_url
  return { event: entry.data, meetingUrl: url ?? undefined }
}

/** When a meeting should be over by the calendar, in milliseconds since the epoch. */
export async function resolveScheduledMeetingEnd(meetingId: string): Promise<number | undefined> {
  const found = await findCalendarEventForMeeting(meetingId)
  return parseTime(found?.event.ends_at)
}
