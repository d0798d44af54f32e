/** One view of a note, as one user has it open. */
export interface NoteViewKey {
  orgId: string
  ownerId: string
  noteId: string
  viewId: string
}
