/*
 * Holds the name of each settings page, looked up by route path and translated once when the
 * module loads. The keys also form the path type that the setting registry and the sidebar are
 * checked against.
 */
import { translate } from '#packages/i18n/index.ts'

const LABELS = {
  '/settings/general': translate('desktop:settings.pages.general', 'General'),
  '/settings/recording': translate('desktop:settings.pages.recording', 'Recording'),
  '/settings/notifications': translate('desktop:settings.pages.notifications', 'Notifications'),
  '/settings/permissions': translate('desktop:settings.pages.permissions', 'Permissions'),
  '/settings/imessage': translate('desktop:settings.pages.imessage', 'iMessage'),
  '/settings/transcription': translate('desktop:settings.pages.developerTools', 'Developer tools')
} as const

/**
 * A path added to LABELS widens this type by itself, and one removed makes its users fail to
 * compile.
 */
export type SettingsPath = keyof typeof LABELS

/** The name of a settings page. */
export function settingsPageLabel(path: SettingsPath): string {
  return LABELS[path]
}
