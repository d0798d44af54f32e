import { useEffect } from 'react'
import { scheduleCollaborativeDocumentEvictionForNote } from './document-sessions.ts'

/** Closes the views of a note a little while after the page has stopped showing it. */
export function useMeetingNoteCollaborationLifecycle(noteId: string | null | undefined): void {
  useEffect(() => (noteId ? () => scheduleCollaborativeDocumentEvictionForNote(noteId) : undefined), [noteId])
}
