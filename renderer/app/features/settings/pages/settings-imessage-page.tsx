/** @unbuilt Only holds the place of text sync. Nothing leads here yet. */

import { useConsumeImessageSetupResume } from '../../texts/imessage-setup-resume.ts'

export function SettingsImessagePage() {
  useConsumeImessageSetupResume()
  return null
}
