import { useState } from 'react'
import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../base/feature-flags/use-feature-flag.ts'

/** Whether anything of the text sync shows, and whether that is settled. */
export function useImessageSettingsVisibility(): { isVisible: boolean; isResolved: boolean } {
  const isWindows = window.desktopBridge.platform === 'win32'
  const flag = useFeatureFlag(FeatureFlag.IMESSAGE_PHOTON_READINESS_V_SEP2026)
  // While the flags are loaded anew they have no value for a moment.
  const [lastKnown, setLastKnown] = useState(flag)
  if (flag !== undefined && flag !== lastKnown) setLastKnown(flag)
  const isPhotonReadinessEnabled = flag ?? lastKnown
  return {
    isVisible: shouldShowIMessageSettingsSection({ isWindows, isPhotonReadinessEnabled }),
    isResolved: isWindows || isPhotonReadinessEnabled !== undefined
  }
}

function shouldShowIMessageSettingsSection(edition: { isWindows: boolean; isPhotonReadinessEnabled: boolean | undefined }): boolean {
  return !edition.isWindows && edition.isPhotonReadinessEnabled === true
}
