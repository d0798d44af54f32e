/*
 * Goes from a meeting to its note, then to that note's default view, whose content it reads.
 */
import { noteOfMeeting } from '../../backend/meetings/new-meeting.ts'
import { readViewContent } from '../../backend/notes/view-content.ts'
import type { Backend } from '../../backend/start-backend.ts'

/** What the backend has of a meeting's notes. */
export function noteAtBackend({ records }: Pick<Backend, 'records'>, meetingId: string): string {
  const noteId = noteOfMeeting(records, meetingId)?.id
  // Where no default view matches, `view` is undefined and `view.id` below throws.
  const view = records.of('note_view').find(({ note_id, is_default }) => note_id === noteId && is_default === true)!
  return readViewContent(records, view.id)
}
