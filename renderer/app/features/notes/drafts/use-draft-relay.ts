import { useEffect, useEffectEvent, useRef } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useRealtimeSessionCookie } from '../../../base/realtime/use-realtime-session-cookie.ts'
import { useNoteViewChoice } from '../room/use-note-view-choice.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'
import { relayDraft, type DraftRelay } from './relay-draft.ts'

/**
 * Relays a draft into its meeting's note as soon as there is one: while the component is mounted, and after that until the last words
 * have arrived. Answers a way to try again at once.
 */
export function useDraftRelay(draft: LocalNoteDraft, noteId: string | null | undefined): () => void {
  const { sessionCookie, error: cookieError, refetch: refetchCookie } = useRealtimeSessionCookie(!!noteId)
  const { viewId, error: viewsError, refetch: refetchViews } = useNoteViewChoice(noteId, draft.getSnapshot().viewId)
  const relay = useRef<DraftRelay>(undefined)

  // A refresh that fails is no obstacle to a relay that has what it needs.
  const obstacle = noteId && ((!sessionCookie && cookieError) || (!viewId && viewsError))
  useEffect(() => {
    if (obstacle) draft.sync.markFailed(obstacle)
  }, [draft, obstacle])

  // The connection renews its cookie by itself, so a new one is no reason to start over.
  const hasCookie = !!sessionCookie
  const currentCookie = useEffectEvent(() => sessionCookie ?? '')
  useEffect(() => {
    if (!noteId || !viewId || !hasCookie) return
    relay.current = relayDraft(draft, noteId, viewId, currentCookie())
    return () => {
      relay.current?.finish()
      relay.current = undefined
    }
  }, [draft, noteId, viewId, hasCookie])

  return () => {
    if (relay.current) return relay.current.retry()
    if (!sessionCookie) detach(refetchCookie(), 'fetch the realtime cookie')
    if (!viewId) detach(refetchViews(), 'list the views of a note')
  }
}
