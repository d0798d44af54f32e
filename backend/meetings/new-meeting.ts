/*
 * Makes the three records that belong together: a meeting, its note and the note's default
 * document. addMeeting calls addNote, which calls addNoteView, and each fills in defaults that the
 * caller's fields override. The links point upwards, from the document to the note by note_id and
 * from the note to the meeting by meeting_ids, and noteOfMeeting follows the latter back.
 */
import type { MeetingRecord, NoteRecord, NoteViewRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** Makes a meeting with the note that belongs to it, which begins with one empty document. */
export function addMeeting(records: Records, ownerId: string, fields: Partial<MeetingRecord> & { title: string }): MeetingRecord {
  // Taken once, so that creation and last change of a new meeting are the same moment.
  const now = new Date().toISOString()
  const meeting = records.of('meeting').put({
    id: crypto.randomUUID(),
    description: null,
    starts_at: null,
    ends_at: null,
    started_at: null,
    ended_at: null,
    created_at: now,
    updated_at: now,
    meeting_status: 'active',
    analysis_stage: null,
    processing_status: null,
    origin_platform: null,
    meeting_platform: null,
    meeting_url: null,
    reference_id_type: null,
    reference_id: null,
    organizer_user_id: ownerId,
    organizer_contact_id: null,
    owner_user_id: ownerId,
    created_by_user_id: ownerId,
    invitee_user_id_list: [ownerId],
    attendee_user_id_list: [],
    invitee_contact_id_list: [],
    attendee_contact_id_list: [],
    account_id_list: [],
    pipeline_id_list: [],
    meeting_participants: [],
    is_private: false,
    is_recorded: false,
    has_transcript: false,
    is_no_show: false,
    is_sales_meeting: false,
    is_external_meeting: false,
    confirmation_state: null,
    is_bot_enabled: false,
    has_active_bot: false,
    meeting_bot_status: null,
    meeting_bot_status_history: [],
    pre_signed_media_url: null,
    pre_signed_vtt_url: null,
    pre_signed_sprite_url: null,
    pre_signed_preview_thumbnail_url: null,
    ...fields
  })
  // The note takes over the meeting's time of creation, also where the caller set one. Its title
  // is a copy made now.
  addNote(records, { title: meeting.title, meeting_ids: [meeting.id], created_at: meeting.created_at })
  return meeting
}

/**
 * The caller must name the meetings, as noteOfMeeting has no other way to find the note.
 */
export function addNote(records: Records, fields: Partial<NoteRecord> & { title: string; meeting_ids: string[] }): NoteRecord {
  const now = new Date().toISOString()
  const note = records.of('note').put({
    id: crypto.randomUUID(),
    contact_ids: [],
    account_ids: [],
    pipeline_ids: [],
    created_at: now,
    updated_at: now,
    deleted_at: null,
    ...fields
  })
  // The mark as default matters more than the name: typedIn looks for it to find what people
  // wrote. Without such a document a meeting would seem to have no notes.
  addNoteView(records, { note_id: note.id, view_name: 'Notes', is_default: true })
  return note
}

/**
 * Not the default unless the caller says so, so that a further document does not compete with the
 * one people type in.
 */
export function addNoteView(records: Records, fields: Partial<NoteViewRecord> & { note_id: string; view_name: string }): NoteViewRecord {
  const now = new Date().toISOString()
  return records.of('note_view').put({
    id: crypto.randomUUID(),
    is_default: false,
    template_id: null,
    content: '',
    content_updated_at: null,
    current_history_id: null,
    created_at: now,
    updated_at: now,
    ...fields
  })
}

/** The note that was made with a meeting. */
export function noteOfMeeting(records: Records, meetingId: string): NoteRecord | undefined {
  // Takes the first note that lists the meeting. A note may list several meetings and is then
  // found for each of them.
  return records.of('note').find(({ meeting_ids }) => meeting_ids.includes(meetingId))
}
