/*
 * Decides which person's picture stands for a meeting and how the people in it are named. Both
 * exported functions first join the participants with the contacts and users that came along with
 * the meeting, so they work on the same names and ids. The current user is the last resort for the
 * picture and is left out of the names.
 */
import { translate, translatePlural } from '#packages/i18n/index.ts'
import type { MeetingEntry, MeetingParticipant, User } from '#packages/openapi-client/operations/index.ts'
import type { AvatarPerson } from '#packages/ui/index.ts'

const MAX_NAMED_ATTENDEES = 2

type DisplayParticipant = ReturnType<typeof toDisplayParticipant>

/** Whose picture stands for a meeting: its organizer's, else that of somebody in the team, else anybody's. */
export function getMeetingLeadPerson(meeting: MeetingEntry, currentUser: User): AvatarPerson {
  const { organizer_user_id, organizer_contact_id } = meeting.data
  const participants = getParticipantsForDisplay(meeting)
  // The organizer's user id is tried first, then the contact id, then whoever is marked as host.
  const organizer =
    findBy(participants, 'userId', organizer_user_id) ??
    findBy(participants, 'contactId', organizer_contact_id) ??
    participants.find(({ is_host }) => is_host)
  const organizerUser = findBy(usersOf(meeting), 'id', organizer_user_id)
  // Listed from best to worst. The organizer may be missing from the participants, so the related
  // users are searched too. Participants with a user id come before the full list, in which they
  // appear again without harm, since the first usable one is taken.
  const candidates = [
    organizer && participantToPerson(organizer),
    organizerUser && userToPerson(organizerUser),
    ...[...participants.filter(({ userId }) => userId), ...participants].map(participantToPerson)
  ]
  return candidates.find(isRenderable) ?? userToPerson(currentUser)
}

/** Who else was there, such as "Ana, Ben & 2 others". */
export function getMeetingAttendeesLabel(meeting: MeetingEntry, currentUser: User): string {
  const names = new Map<string, string>()
  for (const participant of getParticipantsForDisplay(meeting)) {
    const { userId, contactId, email, first_name, displayName } = participant
    const shortName = first_name || displayName
    const key = (userId || contactId || email || shortName).toLowerCase()
    if (shortName && !isCurrentUser(participant, currentUser) && !names.has(key)) names.set(key, shortName)
  }
  if (names.size === 0) return translate('desktop:home.attendees.me', 'Me')
  const named = [...names.values()].slice(0, MAX_NAMED_ATTENDEES).join(', ')
  if (names.size <= MAX_NAMED_ATTENDEES) return named
  const others = { one: '{{count}} other', other: '{{count}} others' }
  // With four names, two are written out and 4 - 2 = 2 are counted, giving "Ana, Ben & 2 others".
  return `${named} & ${translatePlural('desktop:home.attendees.others', names.size - MAX_NAMED_ATTENDEES, others)}`
}

/** A meeting's participants, with the names of the contacts and users that came with it. */
function getParticipantsForDisplay(meeting: MeetingEntry): DisplayParticipant[] {
  return (meeting.data.meeting_participants ?? []).map((participant) => toDisplayParticipant(participant, meeting))
}

function toDisplayParticipant({ user_id, contact_id, email, name, is_host }: MeetingParticipant, meeting: MeetingEntry) {
  const contacts = meeting.related_records?.dca__meeting__to__invitee_contact?.map(({ data }) => data) ?? []
  // A contact id that matches nothing still leaves the email to find the contact by.
  const contact = findBy(contacts, 'id', contact_id) ?? findBy(contacts, 'primary_email', email)
  const user = findBy(usersOf(meeting), 'id', user_id)
  const known = contact ?? user
  // A known contact or user supplies the name parts, the contact first. Otherwise the
  // participant's own name is split at spaces: "Ana de Vries" gives "Ana" and "de Vries".
  const [first_name = '', ...rest] = known ? [known.first_name ?? '', known.last_name ?? ''] : (name?.trim().split(/\s+/) ?? [])
  const last_name = rest.join(' ')
  const displayName = contact?.display_name || user?.display_name || `${first_name} ${last_name}`.trim() || name || email || ''
  // The contact id is that of the contact found, while the user id is kept even when no user
  // record matches it. The avatar comes from the user alone.
  return { email, is_host, displayName, contactId: contact?.id, userId: user_id, first_name, last_name, avatar: user?.avatar_url ?? '' }
}

function usersOf(meeting: MeetingEntry): User[] {
  return meeting.related_records?.dca__meeting__to__invitee_user?.map(({ data }) => data) ?? []
}

/** Two people who both lack an id or an address are not the same for it. */
function findBy<Person>(people: Person[], field: keyof Person, value: string | null | undefined): Person | undefined {
  return value ? people.find((person) => person[field] === value) : undefined
}

function isCurrentUser({ userId, email }: DisplayParticipant, user: User): boolean {
  // Two missing emails would compare as equal, so an email must be present before it can match.
  return userId === user.id || (Boolean(email) && email?.toLowerCase() === user.email?.toLowerCase())
}

function participantToPerson({ displayName, first_name, last_name, avatar, email }: DisplayParticipant): AvatarPerson {
  return { display_name: displayName, first_name, last_name, avatar: avatar || undefined, email }
}

function userToPerson({ display_name, first_name, last_name, avatar_url, email }: User): AvatarPerson {
  return { display_name, first_name, last_name, avatar: avatar_url, email }
}

/**
 * A picture alone is not enough: a person needs a name or an email to be chosen.
 */
function isRenderable(person: AvatarPerson | undefined): boolean {
  return Boolean(person?.display_name || person?.first_name || person?.last_name || person?.email)
}
