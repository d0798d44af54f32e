import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import type { UpcomingEvent } from '../../meetings/calendar/upcoming-events.ts'

/** Reminds of a meeting that is about to begin, and offers to go there and record it. */
export function buildNotification(event: UpcomingEvent, autoDismissMs: number): NotificationRecord {
  const { eventId, meetingId, startsAtMs, endsAtMs, meetingUrl, conferencingProvider, hasActiveBot } = event
  const createdAt = Date.now()
  const title = event.title.trim() || 'Untitled meeting'
  return {
    id: `meeting-upcoming-${eventId}-${createdAt}`,
    createdAt,
    category: 'meeting',
    priority: 0,
    title,
    body: endsAtMs === undefined ? formatTime(startsAtMs) : `${formatTime(startsAtMs)} – ${formatTime(endsAtMs)}`,
    entityType: 'meeting',
    entityId: meetingId,
    source: 'meeting_poller',
    analyticsKind: 'scheduled_meeting',
    autoDismissMs,
    actions: [
      {
        id: 'join_and_record',
        type: 'navigate',
        target: `/meetings/${meetingId}`,
        style: 'primary',
        params: {
          meetingId,
          eventId,
          action: 'start_recording',
          variant: 'scheduled_meeting',
          meetingTitle: title,
          hasMeetingUrl: String(Boolean(meetingUrl)),
          hasActiveBot: String(hasActiveBot),
          ...(meetingUrl && { meetingUrl }),
          ...(conferencingProvider && { conferencingProvider })
        }
      }
    ]
  }
}

/** Such as "9:05 AM", in the user's time zone. */
function formatTime(timeMs: number): string {
  return new Date(timeMs).toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })
}
