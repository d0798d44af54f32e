/** @unbuilt Only holds the place of the rest of the settings. */

import { SettingsOutline } from '../settings-outline.tsx'

export function SettingsNotificationsPage() {
  return <SettingsOutline path="/settings/notifications" />
}
