/*
 * Shows the settings outline for the iMessage path and consumes a setup resume on render.
 */
import { SettingsOutline } from '../settings/settings-outline.tsx'
import { useConsumeImessageSetupResume } from './imessage-setup-resume.ts'

export function SettingsImessagePage() {
  useConsumeImessageSetupResume()
  return <SettingsOutline path="/settings/imessage" />
}
