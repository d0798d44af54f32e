import { FeatureFlag } from '../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../base/feature-flags/use-feature-flag.ts'
import { SessionBooleanFlagLatch } from './session-boolean-flag-latch.ts'

const latch = new SessionBooleanFlagLatch()

/** Whether the diagnostics show: settled once for the life of the page. */
export function useInternalDiagnosticsEnabled(): boolean {
  return latch.evaluate(useFeatureFlag(FeatureFlag.INTERNAL_DIAGNOSTICS_OVERLAY))
}
