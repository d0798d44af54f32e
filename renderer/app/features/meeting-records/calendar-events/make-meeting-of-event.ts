import { CalendarService } from '#packages/openapi-client/index.ts'
import { invalidateMeetingCaches } from '../meeting-caches.ts'

/** Makes the meeting of a calendar event, and answers with its id. Where there is one already it is that. */
export async function makeMeetingOfEvent(eventId: string): Promise<string> {
  const { data } =
    await CalendarService.createMeetingFromCalendarEventApiV1ActivitiesCalendarsEventsCalendarEventIdCreateMeetingFromEventPost({
      path: { calendar_event_id: eventId },
      throwOnError: true
    })
  invalidateMeetingCaches()
  return data.meeting_id
}
