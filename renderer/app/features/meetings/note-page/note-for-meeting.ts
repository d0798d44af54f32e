/*
 * Builds the request body of a new note from a meeting. The title comes from the meeting's name
 * and day, and the links from its contact lists and related records.
 */
import type { CreateNoteBody, MeetingEntry } from '#packages/openapi-client/operations/index.ts'

/** An empty note for a meeting, about the same people, accounts and opportunities. */
export function noteForMeeting(meeting: MeetingEntry): CreateNoteBody {
  return { title: generateNoteTitle(meeting), note_html: '<p></p>', meeting_ids: [meeting.data.id], ...extractMeetingAssociations(meeting) }
}

function generateNoteTitle({ data: { title, starts_at } }: MeetingEntry): string {
  // A missing or unreadable start parses to NaN, which is falsy, so today is used.
  const date = new Date(Date.parse(starts_at ?? '') || Date.now())
  const day = date.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' })
  return title ? `${title} notes - ${day}` : `Notes - ${day}`
}

function extractMeetingAssociations({ data, related_records: related }: MeetingEntry) {
  const idsOf = (records: { data: { id: string } }[] = []) => records.map((record) => record.data.id).filter(Boolean)
  // A set keeps the first occurrence in order: invitees b, a and attendees a, c give b, a, c.
  const lists = {
    contact_ids: [...new Set([...(data.invitee_contact_id_list ?? []), ...(data.attendee_contact_id_list ?? [])])],
    account_ids: idsOf(related?.dca__meeting__to__account),
    pipeline_ids: idsOf(related?.dca__meeting__to__pipeline)
  }
  // Kinds without any record are left out of the body altogether, hence the partial type.
  return Object.fromEntries(Object.entries(lists).filter(([, ids]) => ids.length > 0)) as Partial<typeof lists>
}
