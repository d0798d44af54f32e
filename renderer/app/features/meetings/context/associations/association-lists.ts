/*
 * Turns the relations of a meeting into flat lists of accounts, contacts and pipelines ready for
 * display. Entries without data and records under removal are dropped first, then missing names
 * are filled in. Contacts come from three relationships and are merged into one list, with a map
 * that remembers where each was found.
 */
import type { RecordEntry } from '#packages/list-filter/index.ts'
import type { MeetingRelations } from '#packages/openapi-client/operations/index.ts'
import type { CrmEntityType } from '../../../../base/records/use-crm-search.ts'

/**
 * The order is a rule: a contact found under several of these keeps the first, so an invitee who
 * is also the organizer counts as invitee.
 */
const CONTACT_RELATIONSHIPS = [
  'dca__meeting__to__invitee_contact',
  'dca__meeting__to__attendee_contact',
  'dca__meeting__to__organizer_contact'
] as const

export interface LinkedRecord {
  id: string
  display_name: string
}

export interface LinkedContact extends LinkedRecord {
  email?: string | null
}

interface AssociationLists {
  account: LinkedRecord[]
  contact: LinkedContact[]
  pipeline: LinkedRecord[]
  /** By contact id, the first relationship under which the contact is linked. */
  contactRelationships: Map<string, string>
}

/** What users call a type of records. */
export function getEntityLabel(entityType: CrmEntityType | undefined): string {
  // An unknown type is called a record, which keeps messages readable before the type is settled.
  return entityType === 'pipeline' ? 'opportunity' : (entityType ?? 'record')
}

/** The CRM records that a meeting is linked to, without those that are being removed. */
export function buildAssociationLists(related: MeetingRelations | undefined, removedIds: ReadonlySet<string>): AssociationLists {
  // Filtering by id hides a record under every relationship at once, so a contact being removed
  // cannot resurface through a later one.
  const shown = <Data extends { id: string }>(entries: RecordEntry<Data>[] | undefined) =>
    (entries ?? []).flatMap(({ data }) => (data && !removedIds.has(data.id) ? [data] : []))
  // An empty name is replaced as well as a missing one; a pipeline then reads "Unknown
  // opportunity".
  const named = (entityType: CrmEntityType, { id, display_name }: { id: string; display_name?: string | null }) => ({
    id,
    display_name: display_name || `Unknown ${getEntityLabel(entityType)}`
  })

  const contacts: LinkedContact[] = []
  const contactRelationships = new Map<string, string>()
  for (const relationship of CONTACT_RELATIONSHIPS) {
    for (const contact of shown(related?.[relationship])) {
      // The first entry also supplies the name and address; later duplicates are not used to fill
      // gaps.
      if (contactRelationships.has(contact.id)) continue
      contactRelationships.set(contact.id, relationship)
      contacts.push({ ...named('contact', contact), email: contact.primary_email })
    }
  }

  return {
    account: shown(related?.dca__meeting__to__account).map((account) => named('account', account)),
    contact: contacts,
    pipeline: shown(related?.dca__meeting__to__pipeline).map((pipeline) => named('pipeline', pipeline)),
    contactRelationships
  }
}
