/*
 * Composes the recording page from sections that look after their own state. Only the bot switch
 * is wired here, from the notification preferences to its setter. The visibility flags decide
 * which of the optional sections are mounted.
 */
import { Bot } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { useNotificationPreferences } from '../../../base/preferences/use-notification-preferences.ts'
import { CustomWordsSettingsSection } from '../custom-words/custom-words-settings-section.tsx'
import { AudioSection } from '../recording/audio-section.tsx'
import { SpeakerNamesSettingsSection } from '../recording/speaker-names-settings-section.tsx'
import { SettingsPageShell, SettingsSection } from '../settings-layout.tsx'
import { settingsPageLabel } from '../settings-pages.ts'
import { SwitchRow } from '../switch-row.tsx'
import { useSettingsVisibility } from '../use-settings-visibility.ts'
import { MeetingVideoRecordingSection } from '../video/meeting-video-recording-section.tsx'

/** All that shapes a recording. */
export function SettingsRecordingPage() {
  // The whole page waits for the preferences, though only the bot switch reads them here. Should
  // loading end without any, the switch stands at off.
  const { preferences, isLoading, setPreferBotRecording } = useNotificationPreferences()
  // A flag that is off leaves out the whole section, heading included, so that section's hooks
  // don't run either.
  const { speakerIdentificationEnabled, botRecordingEnabled, meetingVideoEnabled } = useSettingsVisibility()

  return (
    <SettingsPageShell
      title={settingsPageLabel('/settings/recording')}
      description={translate('desktop:settings.recording.description', 'How Kiroa captures audio, speakers, and video in your meetings.')}
      isLoading={isLoading}
    >
      <AudioSection />
      {speakerIdentificationEnabled && <SpeakerNamesSettingsSection />}
      <CustomWordsSettingsSection />
      {botRecordingEnabled && (
        <SettingsSection title="Bot recording">
          <SwitchRow
            id="preferBotRecording"
            icon={Bot}
            checked={preferences?.preferBotRecording ?? false}
            onCheckedChange={setPreferBotRecording}
          />
        </SettingsSection>
      )}
      {meetingVideoEnabled && <MeetingVideoRecordingSection />}
    </SettingsPageShell>
  )
}
