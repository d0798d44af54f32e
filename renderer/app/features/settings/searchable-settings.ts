import { settingsPageLabel } from './settings-pages.ts'
import { SETTINGS, type Setting, type SettingId } from './settings-registry.ts'

/** Which of the settings that aren't for everyone can be found. */
export interface SettingsVisibility {
  /** The developer tools are on. */
  internal: boolean
  imessageEnabled: boolean
  botRecordingEnabled: boolean
  meetingVideoEnabled: boolean
  speakerIdentificationEnabled: boolean
  accessibilityEnabled: boolean
}

export interface SearchableSetting extends Setting {
  id: SettingId
  /** The name of its page. */
  tab: string
}

export function getSearchableSettings({ platform, ...visibility }: SettingsVisibility & { platform: string }): SearchableSetting[] {
  const isVisible = (setting: Setting) =>
    (!setting.internal || visibility.internal) &&
    (!setting.macOnly || platform === 'darwin') &&
    (!setting.imessage || visibility.imessageEnabled) &&
    (!setting.botRecording || visibility.botRecordingEnabled) &&
    (!setting.meetingVideo || visibility.meetingVideoEnabled) &&
    (!setting.speakerIdentification || visibility.speakerIdentificationEnabled) &&
    (!setting.accessibility || visibility.accessibilityEnabled)

  return Object.entries<Setting>(SETTINGS)
    .filter(([, setting]) => isVisible(setting))
    .map(([id, setting]) => ({ ...setting, id: id as SettingId, tab: settingsPageLabel(setting.path) }))
}

/** Whether a text holds every word of the query, accents and letter case aside. */
export function matchesSetting(text: string, query: string): boolean {
  const searched = normalize(text)
  return normalize(query)
    .split(' ')
    .every((word) => searched.includes(word))
}

function normalize(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .toLocaleLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}
