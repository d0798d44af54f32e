/*
 * Answers the requests about meetings, from making and renaming them to preparing, sharing and
 * deleting them. An operation on a given meeting first looks it up for the signed-in user, with
 * findMeeting or findEditableMeeting, before it reads or changes anything else. What it changes
 * goes into the shared records. Two helpers work on after the answer was sent: the analysis moves
 * a meeting through its stages, and missingBots waits for a notetaker. Both come back to the
 * meeting by its id, so a record can change soon after an answer has told of it.
 */
import * as z from 'zod'
import { resolveConferencingProvider } from '#packages/conferencing/index.ts'
import type { BackendParts } from '../backend-parts.ts'
import { linkToEvent, unlinkFromEvent } from '../calendar/meeting-of-event.ts'
import { conflict, notFound, Problem } from '../http/problem.ts'
import { listObjects } from '../lists/list-objects.ts'
import { ListRequestSchema } from '../lists/list-request-schema.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import { deleteMeeting } from './delete-meeting.ts'
import { findEditableMeeting, findMeeting } from './find-meeting.ts'
import { hintWordsFor } from './hint-words.ts'
import { addMeeting } from './new-meeting.ts'
import { prepare } from './prepare-meeting.ts'
import { transcriptOf } from './transcript.ts'
import { UNTITLED } from './name-meeting.ts'

/**
 * Strict, so that a request cannot change other fields of the record, such as the owner. The title
 * is trimmed before its length is checked: "  " becomes empty and is refused, while a title left
 * out stays as it is.
 */
const PatchBody = z.strictObject({
  title: z.string().trim().min(1).optional(),
  expected_current_title: z.string().optional(),
  is_private: z.boolean().optional()
})

export function meetingService(parts: BackendParts): ServiceHandlers<'MeetingService'> {
  const { records, analysis, missingBots } = parts
  const meetings = records.of('meeting')
  // The time comes after the fields, so that it wins over an updated_at among them. Callers use
  // the returned record, as an answer or for the wait for a notetaker.
  const change = (id: string, fields: Partial<MeetingRecord>) => meetings.change(id, { ...fields, updated_at: new Date().toISOString() })

  return {
    listMeetingsV2: {
      body: ListRequestSchema,
      answer: ({ user, body }) => listObjects(parts, user, 'meeting', body)
    },

    createAdhocMeeting: {
      body: z.strictObject({
        title: z.string(),
        origin_platform: z.literal('DESKTOP'),
        meeting_url: z.url({ protocol: /^https?$/ }).optional()
      }),
      answer: ({ user, body: { title, origin_platform, meeting_url = null } }) => {
        // A link left out has become null in the parameters, so that one comparison with null
        // decides everything below. The label is stored as the platform unless the provider is the
        // generic one, which says nothing about where the meeting takes place.
        const { provider, label } = resolveConferencingProvider(null, meeting_url)
        const bot = { is_bot_enabled: true, has_active_bot: true, meeting_bot_status: 'joining_call' }
        // An empty title becomes the one by which nameMeeting recognises a meeting that still
        // needs a name. Without a link the last spread is of false, which adds no fields, and the
        // bot fields keep the defaults of addMeeting.
        const meeting = addMeeting(records, user.id, {
          title: title || UNTITLED,
          origin_platform,
          starts_at: new Date().toISOString(),
          meeting_url,
          meeting_platform: provider === 'generic' ? null : label,
          meeting_participants: [{ user_id: user.id, name: user.display_name, email: user.email, is_host: true }],
          // With a link the notetaker sets out at once.
          ...(meeting_url !== null && bot)
        })
        // The meeting starts now, so the notetaker is given up two minutes from now. The timer
        // keeps the id alone and reads the record again when it ends.
        if (meeting_url !== null) missingBots.expect(meeting)
        return { meeting_id: meeting.id }
      }
    },

    patchMeeting: {
      body: PatchBody,
      // The expected title is a condition and no field of a meeting. Taking it out here leaves in
      // the rest just what may be written to the record.
      answer: ({ user, path: { meeting_id }, body: { expected_current_title: expected, ...fields } }) => {
        const meeting = findEditableMeeting(parts, user, meeting_id)
        // Somebody may have named it meanwhile; then the sender learns that name.
        return expected !== undefined && expected !== meeting.title ? meeting : change(meeting_id, fields)
      }
    },

    processMeetingCompletion: {
      body: z.strictObject({ meeting_id: z.string() }),
      answer: ({ user, body: { meeting_id } }) => {
        // Called for its check alone: the analysis is given nothing but an id and does not know
        // who asked.
        findEditableMeeting(parts, user, meeting_id)
        // This returns before the stages are over, as each waits for a timer. Success therefore
        // means that the analysis was begun, and the reader follows it by the meeting's status and
        // stage. Asking again during a stage starts over from the first one, if anything was said.
        analysis.begin(meeting_id)
        return { success: true }
      }
    },

    deleteMeeting: {
      answer: async ({ user, path: { meeting_id } }) => {
        const meeting = findMeeting(parts, user, meeting_id)
        // Whoever can see the meeting may get this far, so that the organizer is checked here on
        // its own.
        if (meeting.organizer_user_id !== user.id) throw new Problem(403, 'Only its organizer can delete a meeting')
        // The records go before the files. If removing the files fails, the request fails too, but
        // no meeting is left that points to a recording which is gone.
        deleteMeeting(records, meeting)
        await parts.recordings.files.removeMeeting(meeting.id)
        return { success: true }
      }
    },

    associateAdhocMeetingWithCalendarEvent: {
      body: z.strictObject({ adhoc_meeting_id: z.string(), user_calendar_event_id: z.string() }),
      answer: ({ user, body }) => {
        const meeting = findEditableMeeting(parts, user, body.adhoc_meeting_id)
        const event = records.of('user_calendar_event').get(body.user_calendar_event_id)
        // A missing event yields undefined, which is no user's id. So an unknown event and one of
        // somebody else get the same answer.
        if (event?.user_id !== user.id) throw notFound('No calendar event found')
        const linked = event.meeting_id === null ? undefined : meetings.get(event.meeting_id)
        // An event may change its meeting as long as the earlier one was not recorded. Linking the
        // same meeting again passes as well, and so does an event whose meeting no longer exists.
        if (linked?.is_recorded && linked.id !== meeting.id) throw conflict('This event has a recorded meeting already')
        linkToEvent(records, meeting, event)
      }
    },

    removeCalendarEventAssociation: {
      body: z.strictObject({ meeting_id: z.string(), user_calendar_event_id: z.string() }),
      answer: ({ user, body }) => {
        const meeting = findEditableMeeting(parts, user, body.meeting_id)
        const event = records.of('user_calendar_event').get(body.user_calendar_event_id)
        // Covers an unknown event too, since undefined equals no meeting's id.
        if (event?.meeting_id !== meeting.id) throw notFound('This event is not linked to the meeting')
        unlinkFromEvent(records, meeting, event)
      }
    },

    attachBot: {
      body: z.strictObject({
        meeting_id: z.string(),
        is_verbal_consent_granted: z.literal(true),
        starts_at: z.iso.datetime({ offset: true })
      }),
      // The consent is not looked at here because the body is accepted with true alone.
      answer: ({ user, body: { meeting_id } }) => {
        const { meeting_url } = findEditableMeeting(parts, user, meeting_id)
        if (meeting_url === null) throw new Problem(400, 'A notetaker needs a meeting link to join')
        // The wait goes by the stored start: for a meeting planned at 10:00 it ends at 10:02, and
        // for one that has begun, two minutes from now. Asking again replaces the earlier timer.
        missingBots.expect(change(meeting_id, { is_bot_enabled: true, has_active_bot: true }))
      }
    },

    getTranscripts: {
      answer: ({ user, path: { meeting_id } }) => {
        const { id } = findMeeting(parts, user, meeting_id)
        const sentences = transcriptOf(records, id)
        // Picks the fields one by one, so that others of a stored sentence, such as the user id of
        // its speaker, stay out of the answer.
        return { transcript_sentences: sentences.map(({ text, speaker, start_timestamp }) => ({ text, speaker, start_timestamp })) }
      }
    },

    getMeetingTranscriptionHintWords: {
      answer: ({ user, path: { meeting_id } }) => ({ words: hintWordsFor(records, findMeeting(parts, user, meeting_id)) })
    },

    getActiveLocalMeetingSession: {
      answer: ({ user, path: { meeting_id } }) => {
        const { id } = findMeeting(parts, user, meeting_id)
        // One that was left can still get words, and goes on.
        const session = records
          .of('local_session')
          .find((one) => one.meeting_id === id && one.user_id === user.id && one.status !== 'COMPLETED')
        // The status is a fixed word and not the stored one: a session that was left counts as
        // going on, and the app is told so. Without a session the answer is null and no error.
        return session ? { session_id: session.id, status: 'RECORDING', started_at: session.started_at, user_id: session.user_id } : null
      }
    },

    getActiveMeetingsFromLocalSessions: {
      answer: ({ user }) => {
        const sessions = records.of('local_session').all()
        // Stricter than the operation above: a session that was left is not counted here, just one
        // that is recording now.
        const recording = sessions.filter(({ user_id, status }) => user_id === user.id && status === 'RECORDING')
        return {
          list_data: recording.flatMap(({ meeting_id }) => listObjects(parts, user, 'meeting', { record_id: meeting_id }).list_data)
        }
      }
    },

    getPreMeetingPrep: {
      answer: ({ user, path: { meeting_id } }) => {
        // A preparation is stored under the id of its meeting, so there is one at most. One that
        // was skipped is found as well, with its reason in error_message.
        const prep = records.of('pre_meeting_prep').get(findMeeting(parts, user, meeting_id).id)
        if (!prep) throw notFound('Pre-meeting preparation not found')
        return prep
      }
    },

    generatePreMeetingPrep: {
      // Gives back no preparation. Its result is stored, and getPreMeetingPrep reads it from
      // there.
      answer: ({ user, path: { meeting_id } }) => prepare(records, findEditableMeeting(parts, user, meeting_id))
    },

    createMeetingShare: {
      body: z.strictObject({
        meeting_id: z.string(),
        access_type: z.literal('PUBLIC'),
        authorized_emails: z.array(z.email()).nullable(),
        include_ai_content: z.boolean(),
        start_offset: z.number().nullable(),
        end_offset: z.number().nullable(),
        expires_at: z.iso.datetime({ offset: true }).nullable(),
        notify_recipient: z.boolean()
      }),
      answer: ({ user, body: { meeting_id, access_type, authorized_emails, include_ai_content, expires_at } }) => {
        findMeeting(parts, user, meeting_id)
        const share = {
          id: crypto.randomUUID(),
          created_at: new Date().toISOString(),
          meeting_id,
          access_type,
          authorized_emails,
          include_ai_content,
          expires_at
        }
        return records.of('meeting_share').put(share)
      }
    },

    listMeetingShares: {
      body: z.strictObject({ meeting_id: z.string() }),
      answer: ({ user, body: { meeting_id } }) => {
        findMeeting(parts, user, meeting_id)
        const shares = records.of('meeting_share').all()
        return { list_data: shares.filter((share) => share.meeting_id === meeting_id) }
      }
    }
  }
}
