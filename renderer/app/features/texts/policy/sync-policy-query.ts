import { queryOptions, replaceEqualDeep, useQuery, type QueryClient } from '@tanstack/react-query'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import { CONVERSATION_ELIGIBILITY_QUERY_KEY, markStale, SYNC_POLICY_QUERY_KEY } from '../query-keys.ts'

const UNREAD_POLICY_POLL_INTERVAL_MS = 15_000

export function syncPolicyQueryKey(connectionId: string) {
  return [...SYNC_POLICY_QUERY_KEY, connectionId] as const
}

export function syncPolicyQueryOptions(connectionId: string) {
  return queryOptions({
    queryKey: syncPolicyQueryKey(connectionId),
    queryFn: () => window.desktopBridge.imessage.getSyncPolicy(connectionId),
    staleTime: 0,
    structuralSharing: (cached, answered) => keepNewer(cached as OwnerSyncPolicy | undefined, answered as OwnerSyncPolicy)
  })
}

export function useSyncPolicy(connectionId: string | undefined) {
  return useQuery({
    ...syncPolicyQueryOptions(connectionId ?? ''),
    enabled: connectionId !== undefined,
    // The verdicts come back by themselves after an outage, and the switches beside them have to as well.
    refetchInterval: ({ state }) => state.status === 'error' && UNREAD_POLICY_POLL_INTERVAL_MS
  })
}

/** Answers overtake one another: a read that left before a change must not undo it on screen. */
function keepNewer(cached: OwnerSyncPolicy | undefined, answered: OwnerSyncPolicy): OwnerSyncPolicy {
  return cached && answered.owner_policy.revision < cached.owner_policy.revision ? cached : replaceEqualDeep(cached, answered)
}

/**
 * Makes a change and shows the policy that follows. One that fails may have been applied all the same, so the policy is read
 * again: where only the answer was lost, the change did go through.
 */
export async function changeSyncPolicy(
  queryClient: QueryClient,
  connectionId: string,
  change: () => Promise<OwnerSyncPolicy>,
  isApplied: (policy: OwnerSyncPolicy) => boolean
): Promise<OwnerSyncPolicy> {
  const { queryKey } = syncPolicyQueryOptions(connectionId)
  const before = queryClient.getQueryData(queryKey)
  try {
    const policy = await change()
    queryClient.setQueryData(queryKey, policy)
    return policy
  } catch (failure) {
    await queryClient.refetchQueries({ queryKey })
    const after = queryClient.getQueryData(queryKey)
    if (before && after && !isApplied(before) && isApplied(after)) return after
    throw failure
  } finally {
    // In an outage a needless check would fail too, and take the switch away with the dialog that tells of the failure.
    if (queryClient.getQueryData(queryKey) !== before) markStale(queryClient, CONVERSATION_ELIGIBILITY_QUERY_KEY)
  }
}
