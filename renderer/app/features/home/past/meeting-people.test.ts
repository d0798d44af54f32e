/*
 * Checks who is named and who is pictured for a meeting, using one set of related contacts and
 * users. The cases differ in the participants and organizer fields.
 */
import { expect, it } from 'vitest'
import type { Meeting, MeetingEntry, MeetingParticipant } from '#packages/openapi-client/operations/index.ts'
import { getMeetingAttendeesLabel, getMeetingLeadPerson } from './meeting-people.ts'

const me = { id: 'me', email: 'me@acme.test', display_name: 'Mia Ek' }

/**
 * The contact without an address guards against matching a participant who has no email to a
 * contact who has none either.
 */
function meeting(meeting_participants: MeetingParticipant[], fields: Partial<Meeting> = {}): MeetingEntry {
  return {
    data: { id: 'call', meeting_participants, ...fields },
    related_records: {
      dca__meeting__to__invitee_contact: [
        { data: { id: 'stranger', first_name: 'Without an address' } },
        { data: { id: 'dana', first_name: 'Dana', primary_email: 'dana@tide.test' } }
      ],
      dca__meeting__to__invitee_user: [{ data: { id: 'tom', first_name: 'Tom', display_name: 'Tom Reyes' } }]
    }
  }
}

// In turn: the current user is left out by id or by email in other letter case, an unknown contact
// id falls back to the email, and one address in two spellings counts once.
it.each<[MeetingParticipant[], string]>([
  [[{ user_id: 'me' }, { email: 'ME@acme.test' }, {}], 'Me'],
  [[{ contact_id: 'gone', email: 'dana@tide.test' }, { user_id: 'tom' }], 'Dana, Tom'],
  [[{ email: 'al@x.test' }, { email: 'AL@x.test' }], 'al@x.test'],
  [['Ana de Vries', 'Ben', 'Cy'].map((name) => ({ name })), 'Ana, Ben & 1 other'],
  [['Ana', 'Ben', 'Cy', 'Dee'].map((name) => ({ name })), 'Ana, Ben & 2 others']
])('names the others of %j "%s"', (participants, label) => {
  expect(getMeetingAttendeesLabel(meeting(participants), me)).toBe(label)
})

// Each case removes a better choice: organizer, host, organizer who is not a participant, team
// member, and at last the current user.
it.each<[MeetingParticipant[], Partial<Meeting>, string]>([
  [[{ name: 'Ben', is_host: true }, { contact_id: 'dana' }], { organizer_contact_id: 'dana' }, 'Dana'],
  [[{ user_id: 'tom' }, { name: 'Ben', is_host: true }], {}, 'Ben'],
  [[{ name: 'Ben' }], { organizer_user_id: 'tom' }, 'Tom Reyes'],
  [[{ name: 'Ben' }, { user_id: 'tom' }], {}, 'Tom Reyes'],
  [[{ is_host: true }], {}, 'Mia Ek']
])('takes the lead of %j with %j to be %s', (participants, fields, name) => {
  expect(getMeetingLeadPerson(meeting(participants, fields), me).display_name).toBe(name)
})
