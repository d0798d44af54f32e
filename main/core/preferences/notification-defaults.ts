import type { NotificationPreferences } from '#shared/preferences/notification-preferences.ts'

export const DEFAULT_NOTIFICATION_PREFERENCES: NotificationPreferences = {
  meetingDetection: true,
  scheduledMeetings: false,
  quietRecordingWarning: true,
  preferBotRecording: false,
  identifySpeakersByName: true,
  autoStopNotification: true,
  meetingVideoRecording: true,
  menuBarVisible: true,
  floatingWidgetVisible: false
}

/** The switches that follow the user from device to device. */
export const SYNCED_NOTIFICATION_PREFERENCE_KEYS = [
  'meetingDetection',
  'scheduledMeetings',
  'quietRecordingWarning',
  'preferBotRecording',
  'identifySpeakersByName',
  'autoStopNotification',
  'meetingVideoRecording'
] as const satisfies readonly (keyof NotificationPreferences)[]

export type SyncedPreferenceKey = (typeof SYNCED_NOTIFICATION_PREFERENCE_KEYS)[number]

/** Synced switches with a value; one that is missing stands at its default. */
export type SyncedPreferences = Partial<Record<SyncedPreferenceKey, boolean>>

/** Takes the synced switches out of a record, leaving behind whatever is not a boolean. */
export function pickSynced(source: object): SyncedPreferences {
  const values = source as Record<string, unknown>
  return Object.fromEntries(
    SYNCED_NOTIFICATION_PREFERENCE_KEYS.filter((key) => typeof values[key] === 'boolean').map((key) => [key, values[key]])
  )
}
