/*
 * Carries the notification switches into the notices, the tray, the floating widget and the
 * recorder. It keeps no state: each call takes the whole set.
 */
import type { NotificationPreferences } from '#shared/preferences/notification-preferences.ts'
import { recordingService } from '../recording/recording-service.ts'
import { menuBarService } from '../windows/tray/menu-bar-service.ts'
import { notificationManager } from '../windows/notices/notification-manager.ts'
import { recordingNubService } from '../windows/nub/recording-nub-service.ts'

/** Lets the services that are already running follow the switches. */
export function applyNotificationPreferences(preferences: NotificationPreferences): void {
  // Switching detection on needs nothing here; switching it off takes down the notice.
  if (!preferences.meetingDetection) notificationManager.dismissByEntityId('active-meeting-app')
  menuBarService.setVisible(preferences.menuBarVisible)
  recordingNubService.setAlwaysVisible(preferences.floatingWidgetVisible)
  if (!preferences.quietRecordingWarning) recordingService.clearQuietWarning()
}
