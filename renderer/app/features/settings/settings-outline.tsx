/** @unbuilt Only holds the place of the rest of the settings. */

import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Switch } from '#packages/ui/index.ts'
import { getSearchableSettings } from './searchable-settings.ts'
import { SettingsPageShell, SettingsRow, SettingsSection } from './settings-layout.tsx'
import { settingsPageLabel, type SettingsPath } from './settings-pages.ts'
import type { SettingId } from './settings-registry.ts'
import { useNotificationPreferences } from '../../base/preferences/use-notification-preferences.ts'
import { useSettingsVisibility } from './use-settings-visibility.ts'

interface SettingsOutlineProps {
  path: SettingsPath
  /** For the settings that are more than a switch. */
  controls?: Partial<Record<SettingId, ReactNode>>
  isLoading?: boolean
}

/** All settings of a page, as the registry describes them, until the page has a layout of its own. */
export function SettingsOutline({ path, controls, isLoading }: SettingsOutlineProps) {
  // The flags the search uses also decide what is listed here, so a setting hidden from one is
  // hidden from the other.
  const visibility = useSettingsVisibility()
  // Visibility and platform are settled first, and then only this page's settings stay, in the
  // registry's order.
  const settings = getSearchableSettings({ ...visibility, platform: window.desktopBridge.platform }).filter(
    (setting) => setting.path === path
  )
  // Called once for the page and not per row, since the number of rows can change and hooks may
  // not run in a varying loop.
  const switches = usePreferenceSwitches()
  const toCome = <span className="text-caption text-secondary">{translate('desktop:settings.toCome', 'Coming soon')}</span>
  return (
    <SettingsPageShell title={settingsPageLabel(path)} isLoading={isLoading}>
      <SettingsSection>
        {settings.map(({ id, title, description }) => {
          const preference = switches[id]
          // A preference switch wins over a control passed in for the same id. "meetingReminders"
          // thus gets its switch whatever the controls hold, while an id found in neither place
          // gets the "Coming soon" text. A control that is null counts as missing.
          const control = preference ? <PreferenceSwitch title={title} {...preference} /> : (controls?.[id] ?? toCome)
          // The id on the row is what a link's hash is compared with to scroll to it.
          return <SettingsRow key={id} id={id} title={title} description={description} action={control} />
        })}
      </SettingsSection>
    </SettingsPageShell>
  )
}

interface PreferenceSwitchProps {
  /** Undefined until it is known. */
  isOn: boolean | undefined
  onCheckedChange(checked: boolean): void
}

function PreferenceSwitch({ title, isOn, onCheckedChange }: PreferenceSwitchProps & { title: string }) {
  // An unknown preference shows as off but disabled, so nobody can change a value before seeing
  // it. Passing false and not undefined keeps the switch controlled from the first render.
  return <Switch aria-label={title} checked={isOn ?? false} disabled={isOn === undefined} onCheckedChange={onCheckedChange} />
}

/** The settings that are a plain preference. */
function usePreferenceSwitches(): Partial<Record<SettingId, PreferenceSwitchProps>> {
  // The rest of the hook's result, its setters among them, is gathered under one name.
  const { preferences, ...change } = useNotificationPreferences()
  // Registry ids and preference names can differ: "meetingReminders" reads and writes
  // scheduledMeetings. The entries exist even before the preferences load, so such a row starts as
  // a disabled switch and not as "Coming soon".
  return {
    identifySpeakersByName: { isOn: preferences?.identifySpeakersByName, onCheckedChange: change.setIdentifySpeakersByName },
    preferBotRecording: { isOn: preferences?.preferBotRecording, onCheckedChange: change.setPreferBotRecording },
    meetingReminders: { isOn: preferences?.scheduledMeetings, onCheckedChange: change.setScheduledMeetings },
    meetingDetection: { isOn: preferences?.meetingDetection, onCheckedChange: change.setMeetingDetection },
    quietRecordingWarning: { isOn: preferences?.quietRecordingWarning, onCheckedChange: change.setQuietRecordingWarning },
    autoStopNotification: { isOn: preferences?.autoStopNotification, onCheckedChange: change.setAutoStopNotification }
  }
}
