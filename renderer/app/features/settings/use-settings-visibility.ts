import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../base/feature-flags/use-feature-flag.ts'
import { useMeetingMediaPocAvailability } from '../media/use-meeting-media-poc-availability.ts'
import { useSpeakerNamesSettingsVisibility } from '../speakers/use-speaker-names-settings-visibility.ts'
import { useImessageSettingsVisibility } from '../texts/use-imessage-settings-visibility.ts'
import { useAccessibilityPermission } from './permissions/use-accessibility-permission.ts'
import type { SettingsVisibility } from './searchable-settings.ts'

/** Which settings there are for the signed-in user. What is not known yet doesn't show. The search and the pages both go by it. */
export function useSettingsVisibility(): SettingsVisibility {
  return {
    internal: useFeatureFlag(FeatureFlag.INTERNAL_DIAGNOSTICS_OVERLAY) ?? false,
    imessageEnabled: useImessageSettingsVisibility().isVisible,
    botRecordingEnabled: useFeatureFlag(FeatureFlag.BOT_RECORDING_ON_DEMAND_V_OCT2026) ?? false,
    meetingVideoEnabled: useMeetingMediaPocAvailability(),
    speakerIdentificationEnabled: useSpeakerNamesSettingsVisibility(),
    accessibilityEnabled: useAccessibilityPermission({ poll: false }) !== undefined
  }
}
