/*
 * Removes a meeting together with the records that hang on it. Records that carry its id go first,
 * calendar events only lose their link, and the meeting itself goes last. A note goes, with its
 * views and their citations, only when this was its last meeting.
 */
import { deleteView } from '../notes/view-content.ts'
import type { MeetingRecord, ObjectName } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** What goes with a meeting. */
const BELONGING = [
  'local_session',
  'transcript_sentence',
  'insight_view',
  'insight_item',
  'meeting_recording',
  'meeting_share',
  'suggestion'
] as const satisfies ObjectName[]

/** Deletes a meeting with all that was said and written in it. Its calendar event stays. */
export function deleteMeeting(records: Records, { id }: MeetingRecord): void {
  for (const name of BELONGING) {
    const table = records.of(name)
    for (const record of table.all()) if (record.meeting_id === id) table.delete(record.id)
  }
  const events = records.of('user_calendar_event')
  for (const event of events.all()) if (event.meeting_id === id) events.change(event.id, { meeting_id: null })
  for (const note of records.of('note').all()) {
    const others = note.meeting_ids.filter((meetingId) => meetingId !== id)
    // Equal lengths mean that the note doesn't name this meeting. Without this line, a note with
    // an empty list would reach the `else` and be deleted. A note of ['a', 'b'] keeps ['b'] when
    // 'a' goes.
    if (others.length === note.meeting_ids.length) continue
    if (others.length > 0) records.of('note').change(note.id, { meeting_ids: others })
    else deleteNote(records, note.id)
  }
  records.of('pre_meeting_prep').delete(id)
  records.of('meeting').delete(id)
}

function deleteNote(records: Records, noteId: string): void {
  const views = records.of('note_view').all()
  for (const { id } of views.filter(({ note_id }) => note_id === noteId)) {
    for (const citation of records.of('citation').all()) if (citation.for_object_id === id) records.of('citation').delete(citation.id)
    deleteView(records, id)
  }
  records.of('note').delete(noteId)
}
