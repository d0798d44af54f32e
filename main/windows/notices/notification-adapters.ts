import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { detach } from '../../core/detach.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { expireSession } from '../../core/session/sign-out.ts'
import { calls } from '../../meetings/call/calls.ts'
import { recordingService } from '../../recording/recording-service.ts'
import { meetingClosedNotifier } from './meeting-closed-notifier.ts'
import { notificationManager } from './notification-manager.ts'
import { MeetingDetectionAdapter } from './meeting-detection-adapter.ts'
import { MeetingPollerAdapter } from './meeting-poller-adapter.ts'
import { RecordingEventsAdapter } from './recording-events-adapter.ts'

/** Makes the sources of notices about meetings and recordings known to the notification manager, which starts and stops them. */
export function registerNotificationAdapters(): void {
  const notify = (notice: NotificationRecord) => notificationManager.notify(notice)
  const dismiss = (entityId: string, sourceId?: string) => notificationManager.dismissByEntityId(entityId, sourceId)

  const prompts: MeetingDetectionAdapter = new MeetingDetectionAdapter({
    notify,
    dismiss,
    recordings: recordingService.recordings,
    recordedIn: recordingService.recordings.apps,
    calls,
    isEnabled: () => preferencesService.getNotificationPreferences().meetingDetection,
    isCalendarAwaited: () => reminders.isAwaited(),
    findLikelyMeeting: (...call) => reminders.findLikelyMeeting(...call)
  })
  const reminders = new MeetingPollerAdapter({
    notify,
    dismiss,
    recordings: recordingService.recordings,
    activeCall: prompts,
    onAuthenticationFailure: () => detach(expireSession(), 'end the session')
  })
  const warnings = new RecordingEventsAdapter({
    recording: recordingService,
    notify,
    dismiss,
    dismissById: (notificationId) => notificationManager.dismissById(notificationId),
    meetingClosed: meetingClosedNotifier
  })
  for (const source of [warnings, reminders, prompts]) notificationManager.registerAdapter(source)
}
