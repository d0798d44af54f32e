import type { MeetingParticipant } from '#packages/openapi-client/operations/index.ts'
import type { LinkedContact } from './association-lists.ts'

export interface MeetingContextPerson {
  key: string
  displayName: string
  email?: string
  /** Set when the person is a contact that the meeting is linked to. */
  contactId?: string
}

interface PeopleSources {
  calendarParticipants?: MeetingParticipant[] | null
  meetingParticipants?: MeetingParticipant[] | null
  contacts: LinkedContact[]
}

/** A meeting's attendees, each with the linked contact that they are, and then the linked contacts who are none of them. */
export function buildMeetingContextPeople({ calendarParticipants, meetingParticipants, contacts }: PeopleSources): MeetingContextPerson[] {
  const byId = new Map(contacts.map((contact) => [contact.id, contact]))
  const byEmail = new Map(contacts.map((contact) => [contact.email?.trim().toLowerCase(), contact]))

  const attendees = (calendarParticipants ?? meetingParticipants ?? []).map((participant, index): MeetingContextPerson => {
    const email = participant.email?.trim() || undefined
    const contact = byId.get(participant.contact_id ?? '') ?? (email ? byEmail.get(email.toLowerCase()) : undefined)
    const displayName = participant.name?.trim() || contact?.display_name || email || `Attendee ${index + 1}`
    const key = participant.contact_id || participant.user_id || email || `${displayName}-${index}`
    return { key, displayName, email, contactId: contact?.id }
  })

  const matched = new Set(attendees.map(({ contactId }) => contactId))
  const others = contacts
    .filter(({ id }) => !matched.has(id))
    .map(({ id, display_name, email }) => ({ key: `contact-${id}`, displayName: display_name, email: email ?? undefined, contactId: id }))
  return [...attendees, ...others]
}
