import { useNavigate } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useRunning } from '../../../base/time/use-running.ts'
import { makeMeetingOfEvent } from '../../meeting-records/calendar-events/make-meeting-of-event.ts'
import { isOpened, leaveToDevice, nameOpened, turnToNotes, typeIntoOpened } from '../../notes/editing/type-ahead.ts'
import { tellFailure } from '../../recording/tell-failure.ts'

/** Opens a calendar event that has no meeting yet, by making one. It tells of its own failure. */
export function useOpenCalendarEventMeeting() {
  const navigate = useNavigate()
  const { id: userId, organization_id: orgId } = useCurrentUser()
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
    const meetingId = await makeMeetingOfEvent(eventId)
    created.current = { eventId, meetingId }
    return meetingId
  }

  async function keepWords(eventId: string): Promise<void> {
    // The first page loads without it.
    const { keepWordsOfEvent } = await import('../../notes/editing/words-on-device.ts')
    await keepWordsOfEvent(orgId, userId, eventId)
  }

  async function openMeeting(eventId: string): Promise<void> {
    // Also while its meeting is being made: another event may have been clicked since.
    typeIntoOpened(knownMeetingOf(eventId) ?? eventId)
    await runOpening(async () => {
      detach(keepWords(eventId), 'keep what is typed for an event')
      try {
        const meetingId = await meetingIdOf(eventId)
        // Whoever has clicked another event since waits for that one, and may be typing for it.
        if (!isMounted.current || !(isOpened(eventId) || isOpened(meetingId))) return leaveToDevice(eventId)
        nameOpened(eventId, meetingId)
        await navigate({ to: '/meetings/$meetingId', params: { meetingId }, search: { tab: 'meeting-prep', freshlyCreated: true } })
      } catch (error) {
        leaveToDevice(eventId)
        if (!isMounted.current) return
        if (isOpened(eventId)) turnToNotes()
        const title = translate('desktop:home.openFailed', 'Failed to open meeting')
        tellFailure(title, error, translate('desktop:home.pleaseTryAgain', 'Please try again.'))
      }
    })
  }

  return { openMeeting, isOpeningMeeting }
}
