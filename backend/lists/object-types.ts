/*
 * Holds, for each kind of record, who may see it, which computed fields it gets and where its
 * relationships lead. VisibleRecords looks a kind up through objectType, asks isVisible first and
 * then spreads the result of present over the stored row. It follows a relationship by taking the
 * ids and viewing each record under the rules of its own kind.
 */
import type { MeetingRecord, ObjectName, ObjectRecords, UserRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import type { ListParts } from './list-parts.ts'

/** How the records of one kind appear in lists. */
interface ObjectType<Row> {
  /** Without it everybody in the organization sees them. */
  isVisible?: (row: Row, user: UserRecord, records: Records) => boolean
  /** Adds what isn't stored. */
  present?: (row: Row, parts: ListParts, user: UserRecord) => object
  isEditable?: (row: Row, user: UserRecord) => boolean
  relationships?: Record<string, Relationship<Row>>
}

export interface Relationship<Row> {
  to: ObjectName
  /**
   * May name records that are gone or hidden from the user: VisibleRecords.related drops those
   * when it looks the ids up.
   */
  ids: (row: Row, records: Records) => readonly string[]
}

type ObjectTypes = { [Name in ObjectName]?: ObjectType<ObjectRecords[Name]> }

const OBJECT_TYPES: ObjectTypes = {
  user_calendar_event: {
    isVisible: (event, user) => event.user_id === user.id,
    relationships: { user_calendar_event__to__meeting: { to: 'meeting', ids: ({ meeting_id }) => idsOf(meeting_id) } }
  },
  meeting: {
    isVisible: (meeting, user) => !meeting.is_private || isParticipant(meeting, user),
    // These fields win over stored ones of the same name, as they are spread last. A session in
    // another status than RECORDING counts as none and gives null.
    present: (meeting, { records, recordings }, user) => {
      const session = records.of('local_session').find(({ meeting_id, status }) => meeting_id === meeting.id && status === 'RECORDING')
      return {
        active_local_meeting_session_id: session?.id ?? null,
        pre_signed_media_url: recordings.videoAddress(meeting.id),
        is_editable: isParticipant(meeting, user)
      }
    },
    isEditable: isParticipant,
    relationships: {
      dca__note__to__meeting: {
        to: 'note',
        // The link is stored in the notes, so finding the notes of one meeting means going through
        // all of them.
        ids: ({ id }, records) => {
          const notes = records.of('note').all()
          return notes.filter(({ meeting_ids }) => meeting_ids.includes(id)).map((note) => note.id)
        }
      },
      dca__meeting__to__account: { to: 'account', ids: (meeting) => meeting.account_id_list },
      dca__meeting__to__pipeline: { to: 'pipeline', ids: (meeting) => meeting.pipeline_id_list },
      dca__meeting__to__organizer_user: { to: 'user', ids: (meeting) => idsOf(meeting.organizer_user_id) },
      dca__meeting__to__organizer_contact: { to: 'contact', ids: (meeting) => idsOf(meeting.organizer_contact_id) },
      dca__meeting__to__invitee_user: { to: 'user', ids: (meeting) => meeting.invitee_user_id_list },
      dca__meeting__to__invitee_contact: { to: 'contact', ids: (meeting) => meeting.invitee_contact_id_list },
      dca__meeting__to__attendee_user: { to: 'user', ids: (meeting) => meeting.attendee_user_id_list },
      dca__meeting__to__attendee_contact: { to: 'contact', ids: (meeting) => meeting.attendee_contact_id_list }
    }
  },
  chat: { isVisible: (chat, user) => chat.user_id === user.id },
  note: {
    // One private meeting that the user has no part in hides the note, even if its other meetings
    // are open. Ids without a meeting are skipped, and a note left with no meeting is visible to
    // everybody, since every() holds for an empty list.
    isVisible: ({ meeting_ids }, user, records) => {
      const meetings = meeting_ids.flatMap((id) => records.of('meeting').get(id) ?? [])
      return meetings.every((meeting) => !meeting.is_private || isParticipant(meeting, user))
    },
    relationships: {
      note__to__meeting: { to: 'meeting', ids: (note) => note.meeting_ids },
      note__to__account: { to: 'account', ids: (note) => note.account_ids ?? [] },
      note__to__contact: { to: 'contact', ids: (note) => note.contact_ids ?? [] },
      note__to__pipeline: { to: 'pipeline', ids: (note) => note.pipeline_ids ?? [] }
    }
  }
}

/**
 * A kind without an entry gets an empty object: its records are visible to everybody, show just
 * their stored fields and have no relationships.
 */
export function objectType<Name extends ObjectName>(name: Name): ObjectType<ObjectRecords[Name]> {
  return OBJECT_TYPES[name] ?? {}
}

/**
 * Owning the meeting or being invited counts; being listed as an attendee or organizer alone
 * doesn't.
 */
function isParticipant(meeting: MeetingRecord, user: UserRecord): boolean {
  return meeting.owner_user_id === user.id || meeting.invitee_user_id_list.includes(user.id)
}

function idsOf(id: string | null): string[] {
  return id === null ? [] : [id]
}
