/*
 * Builds the notice that offers to record a detected call. With a likely meeting from the
 * calendar, its title, target and parameters point to that meeting; without one they lead to the
 * start page and a new recording. The shared entity id lets the offer be dismissed without knowing
 * which call it was for.
 */
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import type { EligibleEventSnapshot } from '../../meetings/calendar/likely-meeting.ts'
import type { MeetingPresentation } from './meeting-presentation.ts'

/** Stands for the one call that is going on. */
export const ACTIVE_MEETING_ENTITY_ID = 'active-meeting-app'

const MEETING_DETECTION_AUTO_DISMISS_MS = 20_000

/** Offers to take notes of a call: of the calendar's meeting to which it seems to belong, or of a new one. */
export function createMeetingDetectionNotification(
  { title, provider }: Pick<MeetingPresentation, 'title' | 'provider'>,
  { id, likelyMeeting }: { id?: string; likelyMeeting?: EligibleEventSnapshot } = {}
): NotificationRecord {
  const createdAt = Date.now()
  // A title of blanks alone is empty after trimming and falls back to the app's own: ' Demo for
  // Acme ' gives 'Demo for Acme', '  ' gives for instance 'Meeting detected'.
  const meetingTitle = likelyMeeting?.title.trim() || title
  const recording: Record<string, string> = likelyMeeting
    ? { action: 'start_recording', meetingId: likelyMeeting.meetingId, eventId: likelyMeeting.eventId, meetingTitle }
    : { action: 'start_adhoc_recording' }
  return {
    id: id ?? `meeting-detected-${createdAt}`,
    createdAt,
    category: 'meeting',
    priority: 0,
    queueRank: 1,
    title: meetingTitle,
    body: provider,
    entityType: 'meeting_detection',
    entityId: ACTIVE_MEETING_ENTITY_ID,
    source: 'meeting_detection',
    displayOverride: ['custom'],
    silent: true,
    autoDismissMs: MEETING_DETECTION_AUTO_DISMISS_MS,
    actions: [
      {
        id: 'transcribe_on_desktop',
        type: 'navigate',
        target: likelyMeeting ? `/meetings/${likelyMeeting.meetingId}` : '/',
        style: 'primary',
        params: { ...recording, conferencingProvider: provider, variant: 'meeting_detected' }
      }
    ]
  }
}
