import type { SpeakerIdentificationStatus } from '#shared/speakers/speaker-identification.ts'
import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../base/feature-flags/use-feature-flag.ts'
import { useSpeakerIdentificationStatus } from './use-speaker-identification-status.ts'

/** Whether the settings of the speakers' names show. */
export function useSpeakerNamesSettingsVisibility(): boolean {
  const flagEnabled = useFeatureFlag(FeatureFlag.SPEAKER_IDENTIFICATION_V_OCT2026) ?? false
  const { status } = useSpeakerIdentificationStatus({ poll: false, enabled: flagEnabled })
  return shouldShowSpeakerNamesSettings({ flagEnabled, platform: window.desktopBridge.platform, status })
}

/** Outside macOS names come from the browser extension alone, so its bridge has to run. */
export function shouldShowSpeakerNamesSettings({
  flagEnabled,
  platform,
  status
}: {
  flagEnabled: boolean
  platform: string
  status: SpeakerIdentificationStatus | undefined
}): boolean {
  if (!flagEnabled) return false
  if (platform === 'darwin') return true
  return status !== undefined && (status.accessibility !== 'unsupported' || status.bridgeAvailable)
}
