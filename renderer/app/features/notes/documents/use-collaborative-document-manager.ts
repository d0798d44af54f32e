/*
 * Gives a component the state of one note view's shared document, with one error text and one way
 * to retry. The user's ids, the note and its view pick a session from the registry, and that
 * session's snapshot drives rendering. The component holds the session while mounted and connects
 * it once the realtime cookie has arrived.
 */
import { useEffect, useMemo, useSyncExternalStore } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useRealtimeSessionCookie } from '../../../base/realtime/use-realtime-session-cookie.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useNoteViewChoice } from '../room/use-note-view-choice.ts'
import { EMPTY_SNAPSHOT } from './collaborative-document-session.ts'
import { getOrCreateCollaborativeDocumentSession } from './open-document-session.ts'

/**
 * It lives outside the hook because React subscribes anew when `subscribe` changes, and renders
 * without end if `getSnapshot` returns a new object at each call.
 */
const NO_SESSION = { subscribe: () => () => {}, getSnapshot: () => EMPTY_SNAPSHOT }

/** The shared document of a note view, connected and held while the component is mounted. Without a view, that of the user's notes. */
export function useCollaborativeDocumentManager({ noteId, viewId: givenViewId }: { noteId?: string | null; viewId?: string | null }) {
  const { organization_id: orgId, id: ownerId } = useCurrentUser()
  const { sessionCookie, hasFailed: hasCookieFailed, refetch: refetchCookie } = useRealtimeSessionCookie()
  const choice = useNoteViewChoice(givenViewId ? undefined : noteId)
  const viewId = givenViewId || choice.viewId

  // The lookup also calls off a scheduled eviction. While a session is registered, running this
  // again yields the same one.
  const session = useMemo(
    () => (noteId && viewId ? getOrCreateCollaborativeDocumentSession({ orgId, ownerId, noteId, viewId }) : undefined),
    [orgId, ownerId, noteId, viewId]
  )
  // Both are called without their session, so they must not depend on `this`.
  const { subscribe, getSnapshot } = session ?? NO_SESSION
  const snapshot = useSyncExternalStore(subscribe, getSnapshot)

  useEffect(() => {
    session?.acquire()
    return () => session?.release()
  }, [session])

  // Effects run in order, so the session is held before it connects. A changed cookie calls
  // `connect` again on the same session.
  useEffect(() => {
    if (sessionCookie) session?.connect(sessionCookie)
  }, [session, sessionCookie])

  function retry(): void {
    // An existing provider is retried alone, without fetching the views or the cookie again.
    if (session?.hasProvider()) return session.retryProviderConnect()
    if (choice.isMissing) detach(choice.refetch(), 'list the views of a note')
    if (sessionCookie) session?.connect(sessionCookie)
    else detach(refetchCookie(), 'fetch the realtime cookie')
  }

  function currentError(): string | null {
    if (snapshot.error) return snapshot.error
    if (choice.isMissing) return translate('desktop:notes.noView', 'This note could not be opened')
    // A refresh that failed means nothing while there is a cookie to try: the room says whether it still holds.
    return hasCookieFailed && !sessionCookie ? translate('desktop:notes.cookieError', 'This note has no connection') : null
  }

  const isReady = snapshot.connectionStatus === 'connected' && snapshot.syncStatus === 'synced'
  return { ...snapshot, isReady, error: currentError(), retry }
}
