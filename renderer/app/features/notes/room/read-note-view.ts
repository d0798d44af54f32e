import { answerOf, NoteService } from '#packages/openapi-client/index.ts'
import type { NoteView } from '#packages/openapi-client/operations/index.ts'
import { chooseNoteView } from './use-note-view-choice.ts'

/** The view of a note that the user writes in, for whoever has no page to show it on. */
export async function readNoteView(noteId: string, preferredViewId?: string | null): Promise<NoteView | undefined> {
  const views = await NoteService.listNoteViewsApiV1NotesNoteIdViewsListPost({ path: { note_id: noteId }, body: { render_content: false } })
  return chooseNoteView(answerOf(views), preferredViewId)
}
