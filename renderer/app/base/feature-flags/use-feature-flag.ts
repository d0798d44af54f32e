import type { JsonType } from 'posthog-js'
import { useSyncExternalStore } from 'react'
import type { FeatureFlag } from './feature-flag.ts'
import { getFeatureFlagValues, subscribeToFeatureFlags } from './feature-flag-values.ts'

/** Whether a feature is on; undefined while the signed-in user's flags are still to come. */
export function useFeatureFlag(flag: FeatureFlag): boolean | undefined {
  return useSyncExternalStore(subscribeToFeatureFlags, () => getFeatureFlagValues()?.get(flag)?.isEnabled)
}

/** Whether they can still come in a moment. */
export function useAreFeatureFlagsAwaited(): boolean {
  return useSyncExternalStore(subscribeToFeatureFlags, () => getFeatureFlagValues() === undefined)
}

/** The data that the service attaches to a flag, as it came. */
export function useFeatureFlagPayload(flag: FeatureFlag): JsonType | undefined {
  return useSyncExternalStore(subscribeToFeatureFlags, () => getFeatureFlagValues()?.get(flag)?.payload)
}
