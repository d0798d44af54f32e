/** @unbuilt Only holds the place of the rest of the settings. */

import { SettingsOutline } from '../settings-outline.tsx'

export function SettingsTranscriptionPage() {
  return <SettingsOutline path="/settings/transcription" />
}
