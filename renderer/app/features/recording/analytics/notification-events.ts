/*
 * Defines the analytics events for notices shown to the user and for what the user does with them.
 * Each constant is a function made by eventReporter, which leaves out properties that are null or
 * undefined.
 */
import { eventReporter } from './event-reporter.ts'

interface OfNotice {
  /**
   * The key must be written even when there is no meeting, so a caller cannot forget it; an
   * undefined value is then left out of the event.
   */
  meeting_id: string | undefined
}

export const trackNotificationScheduledMeetingSurfaced = eventReporter<OfNotice>('notification_scheduled_meeting', 'surfaced')
export const trackNotificationMeetingCloseSurfaced = eventReporter<OfNotice & { has_meeting_title: boolean }>(
  'notification_meeting_close',
  'surfaced'
)
export const trackNotificationSilenceStopSurfaced = eventReporter<OfNotice>('notification_silence_stop', 'surfaced')
export const trackNotificationMaxLimitSurfaced = eventReporter<OfNotice>('notification_max_limit', 'surfaced')
export const trackNotificationMaxLimitWarningSurfaced = eventReporter<OfNotice>('notification_max_limit_warning', 'surfaced')
export const trackNotificationRecordingInterruptedSurfaced = eventReporter<OfNotice>('notification_recording_interrupted', 'surfaced')
export const trackNotificationRecordingQuietSurfaced = eventReporter<OfNotice>('notification_recording_quiet', 'surfaced')
export const trackNotificationClicked = eventReporter<OfNotice & { kind: string; action_id: string }>('notification', 'clicked')
export const trackMeetingDetectionPromptOutcome = eventReporter<
  OfNotice & { kind: string; source: 'os_notification'; outcome: 'accepted' | 'dismissed' }
>('meeting_detection_prompt', 'outcome')
