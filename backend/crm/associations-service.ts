/*
 * Links and unlinks accounts, pipelines and contacts of a meeting. The links are id lists in the
 * meeting's own record, so both operations find the editable meeting, work out new lists and write
 * them through `change`. `LINKS` decides which list a relationship means; the organizer is a
 * single field outside that table, and can be removed here but not set.
 */
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { invalid, notFound } from '../http/problem.ts'
import { findObject } from '../lists/list-objects.ts'
import { findEditableMeeting } from '../meetings/find-meeting.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import { rejectSuggestion } from './suggestions.ts'

type LinkedType = 'account' | 'contact' | 'pipeline'

/** The kind of record that each relationship links to a meeting, and the list that holds their ids. */
const LINKS: Record<string, [type: LinkedType, field: keyof MeetingRecord & `${string}_id_list`]> = {
  dca__meeting__to__account: ['account', 'account_id_list'],
  dca__meeting__to__pipeline: ['pipeline', 'pipeline_id_list'],
  dca__meeting__to__invitee_contact: ['contact', 'invitee_contact_id_list'],
  dca__meeting__to__attendee_contact: ['contact', 'attendee_contact_id_list']
}

interface LinkPath {
  from_object_type: string
  from_object_id: string
  to_object_type: string
  to_object_id: string
  rel_type: string
}

/** Links between meetings and the records of the CRM. */
export function associationsService(parts: BackendParts): ServiceHandlers<'DomainCrmAssociationsService'> {
  const change = (id: string, fields: Partial<MeetingRecord>) =>
    parts.records.of('meeting').change(id, { ...fields, updated_at: new Date().toISOString() })
  const findLink = (path: LinkPath) => {
    // An unknown relationship leaves both undefined and is refused below, as is a known one whose
    // target type differs, such as dca__meeting__to__account with a contact.
    const [type, field] = LINKS[path.rel_type] ?? []
    if (path.from_object_type !== 'meeting' || !type || !field || type !== path.to_object_type) {
      throw invalid(`There is no relationship ${path.rel_type} from ${path.from_object_type} to ${path.to_object_type}`)
    }
    return { type, field }
  }

  return {
    createDomainCrmAssociation: {
      body: z.strictObject({ attribution_state: z.literal('PROCESSED_SELECTED'), attribution_source: z.literal('USER_SELECTION') }),
      answer: ({ user, path }) => {
        const { type, field } = findLink(path)
        const meeting = findEditableMeeting(parts, user, path.from_object_id)
        // The record must be found for this user before its id is written into the meeting.
        if (!findObject(parts, user, type, path.to_object_id)) throw notFound(`No ${type} found`)
        // The set keeps a repeated link from adding the id twice.
        change(meeting.id, { [field]: [...new Set([...meeting[field], path.to_object_id])] })
      }
    },

    deleteDomainCrmAssociation: {
      answer: ({ user, path }) => {
        const meeting = findEditableMeeting(parts, user, path.from_object_id)
        const id = path.to_object_id
        const isOrganizer = meeting.organizer_contact_id === id
        const without = (ids: string[]) => ids.filter((other) => other !== id)
        // `LINKS` has no entry for the organizer, so removing the real organizer skips the lookup.
        // For anybody else that relationship falls through to `findLink` and is refused; the
        // others require the id in the list they name.
        if (!isOrganizer || path.rel_type !== 'dca__meeting__to__organizer_contact') {
          const { type, field } = findLink(path)
          if (!meeting[field].includes(id)) throw notFound(`This ${type} is not linked to the meeting`)
        }
        // A contact leaves in all of their roles: whoever was invited and came would be back at once.
        change(meeting.id, {
          ...Object.fromEntries(Object.values(LINKS).map(([, field]) => [field, without(meeting[field])])),
          ...(isOrganizer && { organizer_contact_id: null })
        })
        // Comes last, so a refused removal leaves the suggestions untouched.
        rejectSuggestion(parts.records, meeting.id, id)
      }
    }
  }
}
