import { CollaborativeDocumentSession } from './collaborative-document-session.ts'
import { sessionsByKey } from './document-sessions.ts'
import type { NoteViewKey } from './note-view-key.ts'

/** The one session of a note view. A new one opens nothing before its `connect`. */
export function getOrCreateCollaborativeDocumentSession(view: NoteViewKey): CollaborativeDocumentSession {
  const registryKey = [view.orgId, view.ownerId, view.noteId, view.viewId].join(':')
  const session = sessionsByKey.get(registryKey) ?? new CollaborativeDocumentSession(view)
  sessionsByKey.set(registryKey, session)
  // The caller is about to hold the session.
  session.cancelScheduledEviction()
  return session
}
