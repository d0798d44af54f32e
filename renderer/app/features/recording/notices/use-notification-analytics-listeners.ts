/*
 * Listens to the bridge for notices that are shown and clicked, and turns both into analytics
 * events. A click names its notice by id alone, so the kind and the meeting are put into a map
 * when the notice arrives and looked up when it is clicked. A click on a meeting detection prompt
 * leads to a second event, which tells whether the prompt was accepted or dismissed.
 */
import { useLayoutEffect } from 'react'
import type { NotificationAction, NotificationClick, NotificationRecord } from '#shared/windows/notification-record.ts'
import {
  trackMeetingDetectionPromptOutcome,
  trackNotificationClicked,
  trackNotificationMaxLimitSurfaced,
  trackNotificationMaxLimitWarningSurfaced,
  trackNotificationMeetingCloseSurfaced,
  trackNotificationRecordingInterruptedSurfaced,
  trackNotificationRecordingQuietSurfaced,
  trackNotificationScheduledMeetingSurfaced,
  trackNotificationSilenceStopSurfaced
} from '../analytics/notification-events.ts'

/**
 * 'unknown' stands for a notice that came without a kind, and for a click whose notice is not
 * remembered.
 */
type NoticeKind = NonNullable<NotificationRecord['analyticsKind']> | 'unknown'

/** What a click has to tell of its notice, and does not bring along. */
interface RememberedNotice {
  kind: NoticeKind
  meetingId?: string
}

const REMEMBERED_CAPACITY = 64
const MEETING_DETECTION_KINDS: NoticeKind[] = ['scheduled_meeting', 'meeting_close']

/** Tells analytics which notices were shown and clicked. */
export function useNotificationAnalyticsListeners(): void {
  useLayoutEffect(() => {
    const { notification } = window.desktopBridge
    // Belongs to one mounting of the hook, so what was remembered is gone after an unmount.
    const remembered = new Map<string, RememberedNotice>()

    const stopReceiving = notification.onReceived((notice) => {
      // Stored before the notice is reported. An id that comes again gets the new values but keeps
      // its old place in the order.
      remembered.set(notice.id, { kind: notice.analyticsKind ?? 'unknown', meetingId: getMeetingId(notice) })
      // A Map lists its keys in the order of insertion, so the first is the oldest. With the 65th
      // id the size exceeds 64 and that one is dropped; the set above ensures that there is a
      // first key.
      const [oldest] = remembered.keys()
      if (remembered.size > REMEMBERED_CAPACITY) remembered.delete(oldest!)
      reportSurfaced(notice)
    })
    // A click on a forgotten notice is still counted, but without a meeting and without an
    // outcome.
    const stopClicks = notification.onClicked((click) => reportClick(click, remembered.get(click.notificationId) ?? { kind: 'unknown' }))
    return () => {
      stopReceiving()
      stopClicks()
    }
  }, [])
}

/**
 * A notice without a kind reports nothing here, though a click on it is counted as 'unknown'.
 */
function reportSurfaced(notice: NotificationRecord): void {
  const about = { meeting_id: getMeetingId(notice) }
  switch (notice.analyticsKind) {
    case 'scheduled_meeting':
      return trackNotificationScheduledMeetingSurfaced(about)
    case 'meeting_close':
      // The body is taken for the meeting's title, and one of mere white space counts as none.
      return trackNotificationMeetingCloseSurfaced({ ...about, has_meeting_title: notice.body.trim() !== '' })
    case 'silence_stop':
      return trackNotificationSilenceStopSurfaced(about)
    case 'max_limit':
      return trackNotificationMaxLimitSurfaced(about)
    case 'max_limit_warning':
      return trackNotificationMaxLimitWarningSurfaced(about)
    case 'recording_interrupted':
      return trackNotificationRecordingInterruptedSurfaced(about)
    case 'recording_quiet':
      return trackNotificationRecordingQuietSurfaced(about)
    case undefined:
  }
}

function reportClick({ actionId, action }: NotificationClick, { kind, meetingId }: RememberedNotice): void {
  trackNotificationClicked({ kind, action_id: actionId, meeting_id: meetingId })
  // Undefined for kinds such as 'max_limit', for which the click event is all that is sent.
  const outcome = deriveMeetingDetectionOutcome(kind, action.type)
  if (outcome) trackMeetingDetectionPromptOutcome({ ...outcome, source: 'os_notification', meeting_id: meetingId })
}

function deriveMeetingDetectionOutcome(kind: NoticeKind, actionType: NotificationAction['type']) {
  if (!MEETING_DETECTION_KINDS.includes(kind)) return undefined
  // Whatever is not a dismissal counts as acceptance: 'navigate' on a 'scheduled_meeting' gives
  // 'accepted'.
  return { kind, outcome: actionType === 'dismiss' ? 'dismissed' : 'accepted' } as const
}

/**
 * The id of another entity, such as a chat, must not be reported as that of a meeting.
 */
function getMeetingId({ entityType, entityId }: NotificationRecord): string | undefined {
  return entityType === 'meeting' ? entityId : undefined
}
