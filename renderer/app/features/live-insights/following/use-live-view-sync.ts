/*
 * Lets a component follow a meeting's sync. `useLiveViewLease` loads the acquiring code, takes the
 * lease in an effect and gives it back on cleanup; `useLiveViewSync` adds a subscription to the
 * sync's state. Both answer with nothing until a lease for the wanted meeting is held.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState, useSyncExternalStore } from 'react'
import {
  liveInsightAgentViewQueryKey,
  liveViewSyncKey,
  type LiveInsightAgentBackend,
  type LiveViewSyncState,
  type ViewQueryKey
} from '#packages/live-insights/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import type { LiveViewLease } from './acquire-live-view-sync.ts'

interface WantedSync {
  backend: LiveInsightAgentBackend | null | undefined
  meetingId: string | null
  organizationId: string | null
  userId: string | null
}

/**
 * Kept outside the hook for a stable identity: a new function on each render would make React
 * subscribe again each time.
 */
const noSubscription = () => () => {}

/** A lease on a meeting's sync, with the sync's state. */
export function useLiveViewSync(wanted: WantedSync): { lease: LiveViewLease; state: LiveViewSyncState } | null {
  const lease = useLiveViewLease(wanted)
  const state = useSyncExternalStore(lease?.sync.subscribe ?? noSubscription, () => lease?.sync.getState())
  return lease && state ? { lease, state } : null
}

/** Holds the lease for as long as the component wants that meeting, without drawing it anew for each view. */
export function useLiveViewLease(wanted: WantedSync): LiveViewLease | undefined {
  const { backend, meetingId, organizationId, userId } = wanted
  const queryClient = useQueryClient()
  const [held, setHeld] = useState<LiveViewLease>()

  useEffect(() => {
    if (!backend || !meetingId || !organizationId || !userId) return
    let lease: LiveViewLease | undefined
    let isOvertaken = false
    const acquiring = import('./acquire-live-view-sync.ts').then(({ acquireLiveViewSync }) => {
      // If the cleanup ran during the import, nothing may be acquired, as no one would be left to
      // release it.
      if (isOvertaken) return
      lease = acquireLiveViewSync({ backend, account: { organizationId, userId }, meetingId, queryClient })
      setHeld(lease)
    })
    detach(acquiring, 'follow the live insights')
    // Covers both moments: before the import is done there is no lease to release, and the flag
    // stops one from being taken; afterwards the lease is released.
    return () => {
      isOvertaken = true
      lease?.release()
      setHeld(undefined)
    }
  }, [backend, meetingId, organizationId, userId, queryClient])

  // For a moment after a change, the lease is still that of the former meeting.
  const wantedKey = viewQueryKeyOf(wanted)
  return held && wantedKey && liveViewSyncKey(held.queryKey) === liveViewSyncKey(wantedKey) ? held : undefined
}

/**
 * Needs the same four values as the effect above, so a key exists exactly when a lease can be
 * wanted.
 */
export function viewQueryKeyOf({ backend, meetingId, organizationId, userId }: WantedSync): ViewQueryKey | null {
  if (!backend || !meetingId || !organizationId || !userId) return null
  return liveInsightAgentViewQueryKey({ sourceId: backend.sourceId, organizationId, userId, meetingId })
}
