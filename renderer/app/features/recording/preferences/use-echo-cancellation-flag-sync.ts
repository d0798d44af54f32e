/*
 * Reads three feature flags for echo cancellation and passes each to its own setter in the main
 * process. The pushes are separate, each with its own message for a failure, so a log tells which
 * setting did not arrive.
 */
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../../base/feature-flags/use-feature-flag.ts'
import { usePushToMain } from '../../../base/preferences/use-push-to-main.ts'

/** Tells the main process how echoes are to be cancelled. */
export function useEchoCancellationFlagSync(): void {
  const { recording } = window.desktopBridge
  usePushToMain(
    useFeatureFlag(FeatureFlag.ECHO_CANCELLATION_V_OCT2026),
    recording.setEchoCancellationEnabled,
    '[FeatureFlag] Failed to push echo cancellation flag to main:'
  )
  usePushToMain(
    useFeatureFlag(FeatureFlag.ECHO_CANCELLATION_SAME_DEVICE_BYPASS_V_OCT2026),
    recording.setEchoCancellationSameDeviceBypass,
    '[FeatureFlag] Failed to push echo cancellation same-device bypass flag to main:'
  )
  usePushToMain(
    useFeatureFlag(FeatureFlag.ECHO_CANCELLATION_STOCK_CONFIG_V_OCT2026),
    recording.setEchoCancellationStockConfig,
    '[FeatureFlag] Failed to push echo cancellation stock config flag to main:'
  )
}
