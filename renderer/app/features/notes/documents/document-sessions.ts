// The first page refers to this file, so it knows sessions only as a type: `open-document-session.ts` makes them, and brings Yjs with it.

import { COLLABORATIVE_DOCUMENT_EVICTION_GRACE_MS } from '../eviction-grace.ts'
import type { CollaborativeDocumentSession } from './collaborative-document-session.ts'

export const sessionsByKey = new Map<string, CollaborativeDocumentSession>()

/** Closes every view of a note after the delay, unless it is shown again by then. */
export function scheduleCollaborativeDocumentEvictionForNote(noteId: string, delayMs = COLLABORATIVE_DOCUMENT_EVICTION_GRACE_MS): void {
  for (const [registryKey, session] of sessionsByKey) {
    if (session.view.noteId === noteId) session.scheduleEviction(delayMs, () => sessionsByKey.delete(registryKey))
  }
}

/** Sends the unsent edits of every open note to the main process at once. */
export function saveAllUnsentEdits(): void {
  for (const session of sessionsByKey.values()) session.saveUnsentEdits()
}

/** Closes every open note. */
export function evictAllCollaborativeDocumentSessions(): void {
  for (const session of sessionsByKey.values()) session.destroy()
  sessionsByKey.clear()
}
