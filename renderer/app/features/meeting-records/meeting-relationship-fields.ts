import type { RelatedObjectField } from '#packages/list-filter/index.ts'
import type { MeetingEntry, MeetingRelations } from '#packages/openapi-client/operations/index.ts'

/** Asks for a meeting's note alone, which is quick. */
export const MEETING_NOTE_RELATIONSHIP_FIELDS = fieldsOf('dca__note__to__meeting')

/** Asks for the people and the CRM records of a meeting. */
export const MEETING_SECONDARY_RELATIONSHIP_FIELDS = fieldsOf(
  'dca__meeting__to__invitee_contact',
  'dca__meeting__to__attendee_contact',
  'dca__meeting__to__organizer_contact',
  'dca__meeting__to__invitee_user',
  'dca__meeting__to__account',
  'dca__meeting__to__pipeline'
)

export const DEFAULT_MEETING_RELATIONSHIP_FIELDS = [...MEETING_SECONDARY_RELATIONSHIP_FIELDS, ...MEETING_NOTE_RELATIONSHIP_FIELDS]

/** The id of the meeting's note, where it has one and it was asked for. */
export function noteIdOf(record: MeetingEntry | undefined): string | undefined {
  return record?.related_records?.dca__note__to__meeting?.[0]?.data.id
}

function fieldsOf(...relationships: (keyof MeetingRelations)[]): RelatedObjectField[] {
  return relationships.map((relationship_id) => ({ relationship_id, field: { path: ['id'] } }))
}
