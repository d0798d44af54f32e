import type { PermissionStatus } from '#shared/permissions/permissions-status.ts'
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../../base/feature-flags/use-feature-flag.ts'
import { useSpeakerIdentificationStatus } from '../../speakers/use-speaker-identification-status.ts'

/** The permission to read speakers' names from other apps. Undefined where there is no such thing, or until that is known. */
export function useAccessibilityPermission({ poll = true } = {}) {
  const enabled = useFeatureFlag(FeatureFlag.SPEAKER_IDENTIFICATION_V_OCT2026) ?? false
  const { status: known, requestAccessibilityAsync: onRequest } = useSpeakerIdentificationStatus({ enabled, poll })
  if (!enabled || !known || known.accessibility === 'unsupported') return undefined
  const status: PermissionStatus = known.accessibility === 'granted' ? 'granted' : 'not-determined'
  return { status, onRequest }
}
