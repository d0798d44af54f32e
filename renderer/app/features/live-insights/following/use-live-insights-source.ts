import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../../base/feature-flags/use-feature-flag.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'

export interface LiveInsightsSource {
  enabled: boolean
  userId: string | null
  organizationId: string | null
}

/** Whether live insights are on, and for whom. */
export function useLiveInsightsSource(): LiveInsightsSource {
  const user = useCurrentUser()
  return { enabled: useIsLiveMeetingWorkspaceEnabled(), userId: user.id || null, organizationId: user.organization_id || null }
}

/** Whether recordings come with live insights. They don't while the flags are loading. */
export function useIsLiveMeetingWorkspaceEnabled(): boolean {
  return useFeatureFlag(FeatureFlag.LIVE_MEETING_WORKSPACE) === true
}
