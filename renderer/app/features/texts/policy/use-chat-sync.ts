/*
 * Reads the sync policy of one connection and offers four ways to change it. Each of them goes
 * through change, which wraps the bridge call twice. Inside, withStaleRevisionRetry supplies the
 * revision and sends once more after a 409; outside, changeSyncPolicy puts the resulting policy in
 * the query cache, from which useSyncPolicy renders it. The isApplied check passed along decides,
 * after a failure, whether the policy read again shows that the change went through.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import { isSamePerson, rawHandle } from '#shared/texts/handles.ts'
import type { HistoryMode, OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import { exclusionsInForce, subjectIds } from './exclusions.ts'
import { withStaleRevisionRetry } from './stale-revision-retry.ts'
import { changeSyncPolicy, syncPolicyQueryOptions, useSyncPolicy } from './sync-policy-query.ts'

export interface ChatSyncControl {
  /**
   * False until a policy has been read. Until then syncedHandles is empty and autoSyncEnabled is
   * false, which says nothing about the actual settings.
   */
  isReady: boolean
  syncedHandles: ReadonlySet<string>
  autoSyncEnabled: boolean
  /** Those who are excluded by themselves, and not by way of a list. */
  excludedContactIds: readonly string[]
  setAutoSync(enabled: boolean): Promise<OwnerSyncPolicy>
  enable(handle: string, historyMode: HistoryMode): Promise<OwnerSyncPolicy>
  disable(handle: string): Promise<OwnerSyncPolicy>
  stopExcluding(contactId: string): Promise<OwnerSyncPolicy>
}

/** Which chats sync, and the means to change that. */
export function useChatSync(connectionId: string | undefined): ChatSyncControl {
  const queryClient = useQueryClient()
  const { imessage } = window.desktopBridge
  const { data: policy } = useSyncPolicy(connectionId)
  // Rebuilt only when the policy object changes; a read that brings equal content keeps the cached
  // object, and so this set.
  const syncedHandles = useMemo(() => new Set(policy?.synced_chats.map(({ handle }) => handle)), [policy])

  async function change(
    send: (connectionId: string, revision: number) => Promise<OwnerSyncPolicy>,
    isApplied: (policy: OwnerSyncPolicy) => boolean
  ): Promise<OwnerSyncPolicy> {
    // Thrown inside an async function, so the caller gets a rejected promise, just as for a failed
    // request.
    if (!connectionId) throw new Error('iMessage isn’t connected on this Mac')
    const query = syncPolicyQueryOptions(connectionId)
    // The first try takes the revision from the cache if there is one. After a 409 that one is
    // outdated, and fetchQuery reads anew because the query's staleTime is 0. With 7 in the cache
    // and 8 in force, the call with 7 is refused, the read gives 8, and the second call carries 8.
    const readRevision = async ({ fresh }: { fresh: boolean }) =>
      (await (fresh ? queryClient.fetchQuery(query) : queryClient.ensureQueryData(query))).owner_policy.revision
    const sendWithRetry = () => withStaleRevisionRetry({ readRevision, mutate: (revision) => send(connectionId, revision) })
    return await changeSyncPolicy(queryClient, connectionId, sendWithRetry, isApplied)
  }

  return {
    isReady: policy !== undefined,
    syncedHandles,
    autoSyncEnabled: policy?.owner_policy.auto_sync_enabled ?? false,
    excludedContactIds: excludedContacts(policy),
    setAutoSync: (enabled) =>
      change(
        (id, revision) => imessage.setAutoSync(id, revision, enabled),
        ({ owner_policy }) => owner_policy.auto_sync_enabled === enabled
      ),
    enable: (handle, historyMode) =>
      change(
        (id, revision) => imessage.enableChat(id, revision, rawHandle(handle), historyMode),
        // Without the answer this Mac has not noted that earlier messages may go, and takes the chat as one for new messages only.
        (changed) => historyMode === 'new_only' && isTurnedOn(changed, handle)
      ),
    disable: (handle) =>
      change(
        (id, revision) => imessage.disableChat(id, revision, rawHandle(handle)),
        (changed) => !isTurnedOn(changed, handle)
      ),
    stopExcluding: (contactId) =>
      change(
        (id, revision) => imessage.removeContactExclusion(id, revision, contactId),
        (changed) => !excludedContacts(changed).includes(contactId)
      )
  }
}

function excludedContacts(policy: OwnerSyncPolicy | undefined): string[] {
  return subjectIds(exclusionsInForce(policy), 'contact')
}

/**
 * The request carried rawHandle(handle), so the policy need not write the handle as the caller
 * does; isSamePerson decides instead of a string comparison.
 */
function isTurnedOn({ synced_chats }: OwnerSyncPolicy, handle: string): boolean {
  return synced_chats.some((chat) => isSamePerson(chat.handle, handle))
}
