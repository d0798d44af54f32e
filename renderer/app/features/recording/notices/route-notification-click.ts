/*
 * Turns a clicked notice into at most one operation: opening an external target, creating or
 * starting a recording, showing a meeting, or going to the notice's own target. The checks run
 * from the most specific request to the plain target, so their order decides what a notice with
 * several fields does.
 */
import type { NavigateFn } from '@tanstack/react-router'
import type { NotificationAction } from '#shared/windows/notification-record.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'

/** What a click on a notice can lead to. */
export interface NoticeOperations {
  navigate: NavigateFn
  createAndNavigate(): Promise<unknown>
  startRecordingAndNavigate(meetingId: string, title: string | undefined, entryPoint: 'notification'): Promise<unknown>
}

/** Carries out the action of a notice, as far as it is the page's business. */
export async function routeNotificationClick(action: NotificationAction, operations: NoticeOperations): Promise<unknown> {
  const { id, type, target, params = {} } = action
  if (type === 'open_external' && target) return window.desktopBridge.openExternal(target)
  if (type !== 'navigate') return undefined

  const { action: request, meetingId, meetingTitle } = params
  if (request === 'start_adhoc_recording') return operations.createAndNavigate()
  // Without a meeting id the request falls through to the target, so "/events" opens with the
  // params as its search.
  if (request === 'start_recording' && meetingId) return operations.startRecordingAndNavigate(meetingId, meetingTitle, 'notification')
  // This stands before the target check, so a notice with the id "view_meeting" and the target
  // "/events" does not open "/events".
  if (request === 'view_meeting' || id === 'view_meeting') return viewMeeting(meetingId, operations)
  if (!target) return undefined
  // A failed navigation is logged and swallowed, whereas a failed create or start reaches the
  // caller.
  return operations
    .navigate({ to: target, search: params })
    .catch((error: unknown) => console.error('Failed to navigate from notification:', error))
}

async function viewMeeting(meetingId: string | undefined, { navigate }: NoticeOperations): Promise<void> {
  // Caches are invalidated even when no meeting is named, and before navigating.
  invalidateMeetingCaches()
  if (!meetingId) return
  await navigate({ to: '/meetings/$meetingId', params: { meetingId }, search: { processing: true } }).catch((error: unknown) =>
    console.error('Failed to navigate to meeting from notification:', error)
  )
}
