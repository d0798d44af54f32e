/*
 * Builds the button record that leads to a meeting's page, passing the caller's params along with
 * the navigation target.
 */
import type { NotificationAction } from '#shared/windows/notification-record.ts'

/** Opens a meeting's page. */
export function viewMeetingAction(params: { meetingId: string; meetingTitle: string; variant?: string }): NotificationAction {
  return { id: 'view_meeting', label: 'View meeting', type: 'navigate', target: `/meetings/${params.meetingId}`, style: 'primary', params }
}
