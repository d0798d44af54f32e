import { useNavigate } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { CalendarService } from '#packages/openapi-client/index.ts'
import { useRunning } from '../../../base/time/use-running.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { isOpened, nameOpened, turnToNotes, typeIntoOpened } from '../../notes/editing/type-ahead.ts'
import { tellFailure } from '../../recording/tell-failure.ts'

/** Opens a calendar event that has no meeting yet, by making one. It tells of its own failure. */
export function useOpenCalendarEventMeeting() {
  const navigate = useNavigate()
  const [isOpeningMeeting, runOpening] = useRunning()
  // Until the list has been read anew, the event does not know of its meeting.
  const created = useRef<{ eventId: string; meetingId: string }>(undefined)
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => void (isMounted.current = false)
  }, [])

  const knownMeetingOf = (eventId: string) => (created.current?.eventId === eventId ? created.current.meetingId : undefined)

  async function meetingIdOf(eventId: string): Promise<string> {
    const known = knownMeetingOf(eventId)
    if (known) return known
    const { data } =
      await CalendarService.createMeetingFromCalendarEventApiV1ActivitiesCalendarsEventsCalendarEventIdCreateMeetingFromEventPost({
        path: { calendar_event_id: eventId },
        throwOnError: true
      })
    invalidateMeetingCaches()
    created.current = { eventId, meetingId: data.meeting_id }
    return data.meeting_id
  }

  async function openMeeting(eventId: string): Promise<void> {
    // Also while its meeting is being made: another event may have been clicked since.
    typeIntoOpened(knownMeetingOf(eventId) ?? eventId)
    await runOpening(async () => {
      try {
        const meetingId = await meetingIdOf(eventId)
        nameOpened(eventId, meetingId)
        // Whoever has clicked another event since waits for that one, and may be typing for it.
        if (!isMounted.current || !isOpened(meetingId)) return
        await navigate({ to: '/meetings/$meetingId', params: { meetingId }, search: { tab: 'meeting-prep', freshlyCreated: true } })
      } catch (error) {
        if (!isMounted.current) return
        if (isOpened(eventId)) turnToNotes()
        const title = translate('desktop:home.openFailed', 'Failed to open meeting')
        tellFailure(title, error, translate('desktop:home.pleaseTryAgain', 'Please try again.'))
      }
    })
  }

  return { openMeeting, isOpeningMeeting }
}
