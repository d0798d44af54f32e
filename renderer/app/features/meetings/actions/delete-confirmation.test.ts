/*
 * Checks one phrase of the description for each mix of privacy, other people and recording, with
 * "ann" as the current user throughout.
 */
import { expect, it } from 'vitest'
import { getMeetingDeleteConfirmation } from './delete-confirmation.ts'

/**
 * The null participant id and ann herself both drop out, so this private meeting has nobody else
 * to lose it.
 */
const mine = { id: 'a', is_private: true, organizer_user_id: 'ann', meeting_participants: [{ user_id: null }] }

it.each([
  [{ id: 'a' }, false, 'for everyone else who can access it'],
  [mine, false, 'Are you sure'],
  [
    { ...mine, invitee_user_id_list: ['bob'], attendee_user_id_list: ['bob'] },
    false,
    'another user. Deleting it means that participant will'
  ],
  [{ ...mine, owner_user_id: 'bob', created_by_user_id: 'cem' }, false, 'other users. Deleting it means those participants will'],
  [mine, true, 'delete the meeting.'],
  [{ ...mine, owner_user_id: 'bob' }, true, 'delete the meeting for everyone.']
])('says who loses the meeting %j', (meeting, isRecording, text) => {
  expect(getMeetingDeleteConfirmation(meeting, 'ann', isRecording).description).toContain(text)
})
