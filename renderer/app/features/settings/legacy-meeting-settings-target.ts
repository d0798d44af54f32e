import { SETTINGS, type SettingId } from './settings-registry.ts'

interface SettingTarget {
  to: '/settings/recording' | '/settings/notifications'
  hash?: string
}

/** Where a setting is found that an earlier version kept on its "Meetings" page. */
export function legacyMeetingSettingsTarget(hash: string): SettingTarget {
  const path = Object.hasOwn(SETTINGS, hash) ? SETTINGS[hash as SettingId].path : undefined
  return path === '/settings/recording' || path === '/settings/notifications' ? { to: path, hash } : { to: '/settings/recording' }
}
