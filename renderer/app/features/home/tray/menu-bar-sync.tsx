/*
 * Links the page with the tray in both directions and draws nothing itself. Calendar events and
 * the ability to record flow out as complete snapshots, sent again whenever either changes; an
 * event chosen in the tray comes back as a navigation. Unmounting sends an empty snapshot and ends
 * the subscription.
 */
import { useNavigate } from '@tanstack/react-router'
import { useEffect } from 'react'
import type { CalendarEvent } from '#packages/openapi-client/operations/index.ts'
import type { MenuBarCalendarEvent } from '#shared/windows/menu-bar-snapshot.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { useRecordingObstacle } from '../../recording/starting/use-recording-obstacle.ts'
import { eventItemsOf, startOfEvent } from '../upcoming/display-items.ts'
import { useMyCalendarEvents } from '../upcoming/use-my-calendar-events.ts'

/** Keeps the tray menu up to date and opens the events that are chosen there. */
export function MenuBarSync() {
  useSnapshots()
  useChosenEvents()
  return null
}

function useSnapshots(): void {
  const { displayEvents } = useMyCalendarEvents()
  const canStartTranscription = useRecordingObstacle() === undefined

  useEffect(() => {
    // One event without a readable start would make the tray refuse them all.
    const events = eventItemsOf(displayEvents).flatMap(({ event }) =>
      startOfEvent(event.data).isValid() ? toMenuBarEvent(event.data) : []
    )
    window.desktopBridge.menuBar.update({ events, canStartTranscription })
  }, [displayEvents, canStartTranscription])
  // Kept apart from the effect above, whose cleanup would run at each change and empty the tray
  // between two updates. With no dependencies this one runs at unmount only.
  useEffect(() => {
    const { menuBar } = window.desktopBridge
    return () => menuBar.update({ events: [], canStartTranscription: false })
  }, [])
}

function useChosenEvents(): void {
  const navigate = useNavigate()

  // What `onOpenEvent` returns is passed on as the effect's cleanup, so the arrow must keep
  // returning it. An event without a meeting leads to the list of events.
  useEffect(
    () =>
      window.desktopBridge.menuBar.onOpenEvent(({ meetingId }) =>
        detach(meetingId ? navigate({ to: '/meetings/$meetingId', params: { meetingId } }) : navigate({ to: '/events' }), 'open the event')
      ),
    [navigate]
  )
}

/**
 * Missing values become null or false. Blank text counts as missing too: a location of " " is
 * trimmed to "" and then becomes null.
 */
function toMenuBarEvent(event: CalendarEvent): MenuBarCalendarEvent {
  return {
    id: event.id,
    title: titleOrFallback(event.title || null),
    startsAt: event.starts_at,
    endsAt: event.ends_at ?? null,
    isAllDay: event.is_all_day_event ?? false,
    meetingId: event.meeting_id ?? null,
    location: event.location?.trim() || null,
    hasVideoLink: Boolean(event.conferencing_provider)
  }
}
