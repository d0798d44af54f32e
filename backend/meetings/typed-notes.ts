import { readViewLines } from '../notes/view-lines.ts'
import type { NoteViewRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { noteOfMeeting } from './new-meeting.ts'

/** What this backend itself writes into a meeting's notes. */
export const BOT_NOTICE =
  'The notetaker did not get into this call, and records nothing. Press Start recording to record it on this device.'

/** The document in which people write during a meeting. */
export function typedViewOf(records: Records, meetingId: string): NoteViewRecord | undefined {
  const note = noteOfMeeting(records, meetingId)
  return records.of('note_view').find(({ note_id, is_default }) => note_id === note?.id && is_default === true)
}

/** The lines of that document. */
export function typedIn(records: Records, meetingId: string): string[] {
  const view = typedViewOf(records, meetingId)
  return view ? readViewLines(records, view.id).filter((line) => line !== BOT_NOTICE) : []
}
