/** @unbuilt Only holds the place of the rest of the settings. */

import { SettingsOutline } from '../settings-outline.tsx'
import { useConsumeImessageSetupResume } from '../../texts/imessage-setup-resume.ts'

export function SettingsImessagePage() {
  useConsumeImessageSetupResume()
  return <SettingsOutline path="/settings/imessage" />
}
