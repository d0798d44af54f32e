import { useNavigate } from '@tanstack/react-router'
import { useEffect } from 'react'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { useCurrentRouteMeetingId } from '../../../meeting-records/meeting-route-id.ts'
import { meetingRouteIdForLocalDraft } from '../../../notes/drafts/draft-route.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'

/**
 * Moves a draft that has its meeting from its own address to the meeting's, where the dock can stop the recording. It waits for the
 * device, so that a reload finds the draft there, but a failed write doesn't hold it back. Whoever has gone elsewhere stays there.
 */
export function useHandOver(draft: LocalNoteDraft, meetingId: string | null): void {
  const navigate = useNavigate()
  const isAtDraftAddress = useCurrentRouteMeetingId() === meetingRouteIdForLocalDraft(draft.draftId)

  useEffect(() => {
    if (!meetingId || !isAtDraftAddress) return
    let isStillHere = true
    const handOver = async () => {
      await draft.flushPendingSave()
      if (!isStillHere) return
      const search = { freshlyCreated: true, draft: draft.draftId }
      await navigate({ to: '/meetings/$meetingId', params: { meetingId }, search, replace: true, resetScroll: false })
    }
    detach(handOver(), 'open the meeting of a new note')
    return () => {
      isStillHere = false
    }
  }, [draft, meetingId, isAtDraftAddress, navigate])
}
