/*
 * Words the question from three facts: whether the meeting is private, whether it is being
 * recorded, and how many distinct users besides the current one its fields name. The recording
 * case is decided first, then the meeting that is not private, and the count settles the rest.
 */
import type { Meeting } from '#packages/openapi-client/operations/index.ts'

interface DeleteConfirmation {
  title: string
  description: string
}

/** What the user is asked before a meeting is deleted: it says who else loses it. */
export function getMeetingDeleteConfirmation(meeting: Meeting, currentUserId: string, hasActiveRecording = false): DeleteConfirmation {
  const otherCount = getOtherParticipantUserIds(meeting, currentUserId).size
  if (hasActiveRecording) {
    const forWhom = !meeting.is_private || otherCount > 0 ? ' for everyone' : ''
    return { title: 'Delete meeting?', description: `This will stop recording and permanently delete the meeting${forWhom}.` }
  }
  // A missing is_private counts as not private, so the wider warning is shown.
  if (!meeting.is_private) {
    return {
      title: 'Delete this meeting for everyone?',
      description: 'This will remove the meeting for everyone else who can access it. This action cannot be undone.'
    }
  }
  if (otherCount === 0) {
    return { title: 'Delete this meeting?', description: 'Are you sure you want to delete this meeting? This action cannot be undone.' }
  }
  const [users, participants] = otherCount === 1 ? ['another user', 'that participant'] : ['other users', 'those participants']
  return {
    title: 'Delete this shared private meeting?',
    description: `This private meeting is shared with ${users}. Deleting it means ${participants} will no longer be able to access it. This action cannot be undone.`
  }
}

function getOtherParticipantUserIds(meeting: Meeting, currentUserId: string): Set<string> {
  const ids = [
    ...(meeting.meeting_participants ?? []).map(({ user_id }) => user_id),
    ...(meeting.invitee_user_id_list ?? []),
    ...(meeting.attendee_user_id_list ?? []),
    meeting.organizer_user_id,
    meeting.owner_user_id,
    meeting.created_by_user_id
  ]
  // Drops empty ids and the current user, and counts a person with several roles once: organizer
  // ann, owner bob and invitee bob give ann a count of 1.
  return new Set(ids.flatMap((id) => (id && id !== currentUserId ? [id] : [])))
}
