/*
 * Keeps the suggestions that tie a meeting to contacts and accounts, and answers clients that ask
 * for them. suggestFromAttendees writes them, rejectSuggestion marks those that were unlinked, and
 * the service reads them back as recommendations. All of them meet in the stored suggestions,
 * whose id joins the meeting's id and the record's.
 */
import * as z from 'zod'
import { standardObject } from '#packages/list-filter/index.ts'
import type { BackendParts } from '../backend-parts.ts'
import { findObject } from '../lists/list-objects.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import type { MeetingRecord, SuggestionRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/**
 * Suggests for a meeting the contacts among its attendees and the accounts that they work for. Nobody is asked here:
 * what the meeting is linked to counts as accepted.
 */
export function suggestFromAttendees(records: Records, meeting: MeetingRecord): void {
  // The id is built from both ends, so two attendees from the same firm share one suggestion for
  // it.
  const suggest = (object_name: SuggestionRecord['object_name'], record_id: string, linkedIds: string[]) => {
    // The meeting's lists have to be filled before this runs, or the suggestion comes out as
    // PENDING.
    const status = linkedIds.includes(record_id) ? 'ACCEPTED' : 'PENDING'
    records.of('suggestion').put({ id: `${meeting.id}/${record_id}`, meeting_id: meeting.id, object_name, record_id, status })
  }
  for (const { contact_id } of meeting.meeting_participants) {
    const contact = records.of('contact').get(contact_id ?? '')
    if (contact) suggest('contact', contact.id, meeting.invitee_contact_id_list)
    if (contact?.account_id) suggest('account', contact.account_id, meeting.account_id_list)
  }
}

/** Whoever unlinks a suggested record has turned the suggestion down. */
export function rejectSuggestion(records: Records, meetingId: string, recordId: string): void {
  const id = `${meetingId}/${recordId}`
  // A record that was linked without a suggestion has none to turn down. The entry is marked and
  // not removed, since linkByTitle looks for REJECTED before it links.
  if (records.of('suggestion').get(id)) records.of('suggestion').change(id, { status: 'REJECTED' })
}

export function suggestionService(parts: BackendParts): ServiceHandlers<'ObjectMetadataService'> {
  return {
    listAiRecsByRecords: {
      body: z.strictObject({
        filter: z.strictObject({
          record_ids_by_identifier: z.record(z.string(), z.array(z.string())),
          statuses: z.array(z.string()),
          operations: z.array(z.string())
        })
      }),
      answer: ({ user, body: { filter } }) => {
        // Ids under which this user finds no meeting are left out of the answer without an error.
        const meetingIds = (filter.record_ids_by_identifier.meeting ?? []).filter((id) => findObject(parts, user, 'meeting', id))
        const all = filter.operations.includes('ASSOCIATE') ? parts.records.of('suggestion').all() : []
        const asked = all.filter(({ status }) => filter.statuses.includes(status))
        // A meeting without matching suggestions still gets its entry, with an empty list.
        return {
          records: meetingIds.map((id) => ({ recommendations: asked.filter(({ meeting_id }) => meeting_id === id).map(toRecommendation) }))
        }
      }
    }
  }
}

function toRecommendation({ meeting_id, object_name, record_id }: SuggestionRecord) {
  return {
    kind: { operation: 'ASSOCIATE' },
    source_record: { record_id: meeting_id, identifier: standardObject('meeting') },
    target_record: { record_id, identifier: standardObject(object_name) }
  }
}
