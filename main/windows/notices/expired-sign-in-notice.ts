import type { NotificationRecord } from '#shared/windows/notification-record.ts'

/** For whoever is in a call that nobody records until they are signed in again. It names no meeting, since another user may be next. */
export function expiredSignInNotice(): NotificationRecord {
  const createdAt = Date.now()
  return {
    id: `recording-sign-in-expired-${createdAt}`,
    createdAt,
    category: 'recording',
    priority: 1,
    title: 'Recording interrupted',
    body: 'Your sign-in has expired. Nothing is recorded until you sign in.',
    source: 'recording_events',
    analyticsKind: 'recording_interrupted',
    isOnPage: true,
    actions: [{ id: 'sign_in', label: 'Sign in', type: 'navigate', style: 'primary' }]
  }
}
