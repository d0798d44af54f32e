import type { NotificationRecord } from '#shared/windows/notification-record.ts'

/** For whoever counts on their calls being noticed, or is in one that was recorded. It names no meeting, since another user may be next. */
export function expiredSignInNotice(isRecordingInterrupted: boolean): NotificationRecord {
  const createdAt = Date.now()
  return {
    id: `recording-sign-in-expired-${createdAt}`,
    createdAt,
    category: 'recording',
    priority: 1,
    ...(isRecordingInterrupted
      ? {
          title: 'Recording interrupted',
          body: 'Your sign-in has expired. Nothing is recorded until you sign in.',
          analyticsKind: 'recording_interrupted'
        }
      : { title: 'Your sign-in has expired', body: 'No call is noticed until you sign in.' }),
    source: 'recording_events',
    isOnPage: true,
    actions: [{ id: 'sign_in', label: 'Sign in', type: 'navigate', style: 'primary' }]
  }
}
