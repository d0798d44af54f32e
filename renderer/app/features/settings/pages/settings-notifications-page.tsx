/*
 * Shows four switches for notices, grouped by before a meeting and while recording. One hook
 * supplies both the stored preferences and the setters, and a switch hands its new value straight
 * to its own setter. The page keeps no state itself.
 */
import { Bell, CalendarClock, CircleStop, MicOff } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { useNotificationPreferences } from '../../../base/preferences/use-notification-preferences.ts'
import { SettingsPageShell, SettingsSection } from '../settings-layout.tsx'
import { settingsPageLabel } from '../settings-pages.ts'
import { SwitchRow } from '../switch-row.tsx'

/** Which notices the user wants to see. */
export function SettingsNotificationsPage() {
  // What remains of the hook's result after the two named fields is gathered in change, which
  // holds the setters.
  const { preferences, isLoading, ...change } = useNotificationPreferences()
  // These defaults show when there is no record, as after a failed read, and for single missing
  // fields. { meetingDetection: false } turns that one off and leaves reminders off and the other
  // two on. The tests rely on false, true, true, true.
  const {
    scheduledMeetings = false,
    meetingDetection = true,
    quietRecordingWarning = true,
    autoStopNotification = true
  } = preferences ?? {}

  return (
    <SettingsPageShell
      title={settingsPageLabel('/settings/notifications')}
      description={translate('desktop:settings.notifications.description', 'Choose when Kiroa prompts or alerts you.')}
      isLoading={isLoading}
    >
      <SettingsSection title={translate('desktop:settings.notifications.beforeMeeting', 'Before a meeting')}>
        <SwitchRow id="meetingReminders" icon={CalendarClock} checked={scheduledMeetings} onCheckedChange={change.setScheduledMeetings} />
        <SwitchRow id="meetingDetection" icon={Bell} checked={meetingDetection} onCheckedChange={change.setMeetingDetection} />
      </SettingsSection>
      <SettingsSection title={translate('desktop:settings.notifications.whileRecording', 'While recording')}>
        <SwitchRow
          id="quietRecordingWarning"
          icon={MicOff}
          checked={quietRecordingWarning}
          onCheckedChange={change.setQuietRecordingWarning}
        />
        <SwitchRow
          id="autoStopNotification"
          icon={CircleStop}
          checked={autoStopNotification}
          onCheckedChange={change.setAutoStopNotification}
        />
      </SettingsSection>
    </SettingsPageShell>
  )
}
