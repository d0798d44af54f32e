/*
 * Shows the settings outline for the recording path, without state of its own.
 */
import { SettingsOutline } from '../settings-outline.tsx'

export function SettingsRecordingPage() {
  return <SettingsOutline path="/settings/recording" />
}
