import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../base/feature-flags/use-feature-flag.ts'
import { useSpeakerNamesSettingsVisibility } from '../speakers/use-speaker-names-settings-visibility.ts'
import { useImessageSettingsVisibility } from '../texts/use-imessage-settings-visibility.ts'
import type { SettingsVisibility } from './searchable-settings.ts'

/** Which settings there are for the signed-in user. What is not known yet doesn't show. */
export function useSettingsVisibility(): SettingsVisibility {
  return {
    internal: useFeatureFlag(FeatureFlag.INTERNAL_DIAGNOSTICS_OVERLAY) ?? false,
    imessageEnabled: useImessageSettingsVisibility().isVisible,
    botRecordingEnabled: useFeatureFlag(FeatureFlag.BOT_RECORDING_ON_DEMAND_V_OCT2026) ?? false,
    meetingVideoEnabled: useFeatureFlag(FeatureFlag.MEETING_VIDEO_RECORDING_V_OCT2026) ?? false,
    speakerIdentificationEnabled: useSpeakerNamesSettingsVisibility()
  }
}
