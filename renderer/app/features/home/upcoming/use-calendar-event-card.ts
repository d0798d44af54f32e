/*
 * Turns one calendar event into the props of its row, with a click handler among them. An event
 * that already names a meeting is navigated to directly, while one that doesn't goes to
 * `openMeeting`, which makes the meeting first. Both promises end in `detach`, so a click leaves
 * the caller nothing to await.
 */
import { useNavigate } from '@tanstack/react-router'
import type { CalendarEventEntry } from '#packages/openapi-client/operations/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { formatEventTimeText } from '../../meeting-records/calendar-events/format-event-time.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { meetingOfEvent } from './display-items.ts'
import { formatEventConferencing } from './event-conferencing.ts'
import { useOpenCalendarEventMeeting } from './use-open-calendar-event-meeting.ts'

/** What the rows of today and of later days have in common: the event's meeting, their texts, and what a click does. */
export function useCalendarEventCard(event: CalendarEventEntry) {
  const navigate = useNavigate()
  const { openMeeting, isOpeningMeeting } = useOpenCalendarEventMeeting()
  const { id, meeting_id: meetingId, title } = event.data

  function handleCardClick(): void {
    const opening = meetingId
      ? navigate({ to: '/meetings/$meetingId', params: { meetingId }, search: { tab: 'meeting-prep' } })
      : openMeeting(id)
    detach(opening, 'open the meeting')
  }

  // `meeting` falls back to an object with just the id when the event names a meeting but carries
  // no record of it, so it is undefined only without a meeting id.
  return {
    meeting: meetingId ? (meetingOfEvent(event) ?? { data: { id: meetingId } }) : undefined,
    row: {
      meetingId,
      title: titleOrFallback(title || null),
      timeText: formatEventTimeText(event.data),
      conferencing: formatEventConferencing(event.data),
      isOpeningMeeting,
      onActivate: handleCardClick
    }
  }
}
