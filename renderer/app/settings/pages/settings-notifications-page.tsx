/*
 * Shows the settings outline for the notifications path, without state of its own.
 */
import { SettingsOutline } from '../settings-outline.tsx'

export function SettingsNotificationsPage() {
  return <SettingsOutline path="/settings/notifications" />
}
