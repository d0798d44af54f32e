/*
 * Checks the plain functions behind a meeting's context: the lists of linked records, the people
 * shown, and the grouping of suggestions. The inputs are small literals in which duplicates,
 * blanks and wrong types each have one expected outcome.
 */
import { expect, it } from 'vitest'
import { standardObject } from '#packages/list-filter/index.ts'
import { buildAssociationLists } from './association-lists.ts'
import { groupMeetingAssociationSuggestions } from './association-suggestions.ts'
import { buildMeetingContextPeople } from './meeting-context-people.ts'

it('lists a contact once, under its first relationship, and none that is being removed', () => {
  // The organizer key is written first on purpose. Dana must still come out as invitee, because
  // the fixed order of relationships decides and not the order of the object's keys.
  const related = {
    dca__meeting__to__organizer_contact: [{ data: { id: 'dana' } }, { data: { id: 'kofi' } }, { data: { id: 'leaving' } }],
    dca__meeting__to__invitee_contact: [{ data: { id: 'dana', display_name: 'Dana' } }]
  }
  const { contact, contactRelationships } = buildAssociationLists(related, new Set(['leaving']))
  expect(contact.map(({ display_name }) => display_name)).toEqual(['Dana', 'Unknown contact'])
  expect([...contactRelationships.values()]).toEqual(['dca__meeting__to__invitee_contact', 'dca__meeting__to__organizer_contact'])
})

it('knows attendees as contacts by id or address, and adds the contacts who are neither', () => {
  const contacts = [
    { id: 'dana', display_name: 'Dana', email: 'Dana@acme.test' },
    { id: 'kofi', display_name: 'Kofi' }
  ]
  // The first attendee's contact_id matches no linked contact, so the address decides once it is
  // trimmed and lowercased. The blank address of the third counts as none, which leaves only a
  // numbered name.
  const meetingParticipants = [{ email: ' DANA@acme.test ', contact_id: 'unlinked' }, { email: 'guest@acme.test' }, { email: ' ' }]
  const shown = (calendarParticipants?: []) =>
    buildMeetingContextPeople({ calendarParticipants, meetingParticipants, contacts }).map(
      (one) => `${one.displayName}/${one.contactId ?? ''}`
    )
  expect(shown()).toEqual(['Dana/dana', 'guest@acme.test/', 'Attendee 3/', 'Kofi/kofi'])
  // An empty calendar list is still an answer and does not fall back to the meeting's
  // participants; both contacts are then added as people who are not attendees.
  expect(shown([])).toEqual(['Dana/dana', 'Kofi/kofi'])
})

it('takes only suggestions that link this meeting to an account or a contact, in either direction', () => {
  // Splits a short form such as "meeting:m" into the object's name and the record's id.
  const end = (text: string) => ({ identifier: standardObject(text.split(':')[0]!), record_id: text.split(':')[1]! })
  const rec = (source: string, target: string, operation = 'ASSOCIATE') => ({
    kind: { operation },
    source_record: end(source),
    target_record: end(target)
  })
  // Only the first two qualify. The others fail in turn by the type of the other end, the
  // meeting's id, the type of the end with id m, and the operation.
  const recommendations = [
    rec('meeting:m', 'account:acme'),
    rec('contact:dana', 'meeting:m'),
    rec('meeting:m', 'pipeline:deal'),
    rec('meeting:other', 'account:other'),
    rec('note:m', 'account:other'),
    rec('meeting:m', 'account:other', 'CREATE')
  ]
  const groups = groupMeetingAssociationSuggestions({ records: [{ recommendations }], meetingId: 'm' })
  expect(Object.values(groups).map((group) => group.map(({ otherEnd }) => otherEnd.record_id))).toEqual([['acme'], ['dana']])
})
