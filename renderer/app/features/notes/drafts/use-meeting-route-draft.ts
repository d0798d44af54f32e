import { useQuery } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { getLocalDraftIdForMeeting, releaseLocalNoteDraft } from './draft-registry.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'
import { getLocalNoteDraftForMeetingRoute, restoreLocalNoteDraftForCanonicalRoute } from './open-draft.ts'
import { tellOfDamagedEdits } from './tell-of-damaged-edits.ts'
import { unsentDraftsQuery } from './unsent-drafts.ts'

export type MeetingRouteDraft =
  { state: 'found'; draft: LocalNoteDraft } | { state: 'restoring' } | { state: 'failed'; retry: () => void } | { state: 'none' }

/**
 * The draft that a meeting's address stands for. It is named by the address, was bound to the meeting in this window, or lies on the
 * device with words that never reached the backend.
 */
export function useMeetingRouteDraft(routeId: string, draftIdInAddress: string | undefined): MeetingRouteDraft {
  const { organization_id: orgId, id: ownerId } = useCurrentUser()
  // Read once: what is bound after that is bound in this window.
  const unsent = useQuery({ ...unsentDraftsQuery, staleTime: Infinity, gcTime: Infinity, refetchOnMount: false })
  const [outcome, setOutcome] = useState<{ request: string; state: 'none' | 'failed' | 'found' }>()

  const draft = getLocalNoteDraftForMeetingRoute(orgId, ownerId, routeId)
  const draftId =
    draftIdInAddress ||
    getLocalDraftIdForMeeting(orgId, ownerId, routeId) ||
    unsent.data?.find(({ meetingId }) => meetingId === routeId)?.draftId
  const request = `${routeId}:${draftId}`
  const restored = outcome?.request === request ? outcome.state : undefined
  const needsRestore = !draft && restored !== 'none' && restored !== 'failed'

  useEffect(() => {
    if (!needsRestore || !draftId) return
    let isCurrent = true
    const restore = draftIdInAddress ? restoreLocalNoteDraftForCanonicalRoute : restoreUnlessDamaged
    restore(orgId, ownerId, draftId, routeId).then(
      (found) => isCurrent && setOutcome({ request, state: found ? 'found' : 'none' }),
      () => isCurrent && setOutcome({ request, state: 'failed' })
    )
    return () => {
      isCurrent = false
    }
  }, [needsRestore, orgId, ownerId, draftId, routeId, request, draftIdInAddress])

  if (draft) return { state: 'found', draft }
  if (restored === 'failed') return { state: 'failed', retry: () => setOutcome(undefined) }
  return (draftId ? needsRestore : unsent.isPending) ? { state: 'restoring' } : { state: 'none' }
}

/** A damaged draft that the address did not ask for must not keep the user from the meeting for good. Its record stays as it is. */
async function restoreUnlessDamaged(orgId: string, ownerId: string, draftId: string, meetingId: string): Promise<LocalNoteDraft | null> {
  const draft = await restoreLocalNoteDraftForCanonicalRoute(orgId, ownerId, draftId, meetingId)
  if (!draft?.getSnapshot().hydrationFailed) return draft
  releaseLocalNoteDraft(orgId, ownerId, draftId)
  tellOfDamagedEdits(draftId)
  return null
}
