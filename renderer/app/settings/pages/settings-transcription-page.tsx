/*
 * Shows the settings outline for the transcription path, without state of its own.
 */
import { SettingsOutline } from '../settings-outline.tsx'

export function SettingsTranscriptionPage() {
  return <SettingsOutline path="/settings/transcription" />
}
