/** @unbuilt Only holds the place of the rest of the settings. */

import { SettingsOutline } from '../settings-outline.tsx'

export function SettingsRecordingPage() {
  return <SettingsOutline path="/settings/recording" />
}
