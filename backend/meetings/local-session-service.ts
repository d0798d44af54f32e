/*
 * Takes what recording devices send: the start and end of a session, and its sentences.
 * `DeviceSessions` keeps the state of sessions and their meetings, while the handlers here check
 * who asks and store the sentences. A session that its user ends is COMPLETED for good. One that
 * was merely left can still be ended, or goes on with its next sentence.
 */
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { conflict, notFound } from '../http/problem.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import { leaveMeeting } from './device-sessions.ts'
import { findEditableMeeting } from './find-meeting.ts'

/** Recordings on people's devices. */
export function localMeetingSessionService(parts: BackendParts): ServiceHandlers<'LocalMeetingSessionService'> {
  const { records, deviceSessions } = parts
  const sessions = records.of('local_session')
  return {
    startLocalMeetingSession: {
      body: z.strictObject({ meeting_id: z.string() }),
      answer: ({ user, body: { meeting_id } }) => {
        findEditableMeeting(parts, user, meeting_id)
        // Only this user's own running session is in the way. Others may record the same meeting
        // at the same time, and a session that was left doesn't hinder a new one.
        const isActive = sessions.find((one) => one.meeting_id === meeting_id && one.user_id === user.id && one.status === 'RECORDING')
        if (isActive) throw conflict('You are recording this meeting already')
        const session_id = crypto.randomUUID()
        deviceSessions.begin({ id: session_id, meeting_id, user_id: user.id, started_at: new Date().toISOString() })
        return { session_id, status: 'RECORDING' }
      }
    },

    endLocalMeetingSession: {
      body: z.strictObject({ session_id: z.string() }),
      answer: ({ user, body: { session_id } }) => {
        const session = sessions.get(session_id)
        // An unknown id gives undefined here, which differs from the user's id, so it gets the
        // same answer as somebody else's session.
        if (session?.user_id !== user.id || session.status === 'COMPLETED') throw notFound('No active session found')
        deviceSessions.end(session)
        return { session_id, session_status: 'COMPLETED' }
      }
    }
  }
}

/** The finished sentences of a running recording, one at a time. */
export function transcriptService({ records, insightAgents, deviceSessions }: BackendParts): ServiceHandlers<'TranscriptService'> {
  return {
    attachTextToTranscript: {
      body: z.strictObject({
        reference_id: z.string(),
        reference_id_type: z.literal('local'),
        text: z.string(),
        speaker: z.string(),
        language: z.string(),
        live_metadata: z.strictObject({
          segment_id: z.string(),
          speaker_role: z.enum(['seller', 'customer', 'unknown']),
          start_ms: z.int().min(0),
          end_ms: z.int().min(0),
          seq: z.int().min(0)
        })
      }),
      answer: ({ user, body: { reference_id, text, speaker, live_metadata: live } }) => {
        // What a recording heard may arrive after its end, when the network was away.
        const session = records.of('local_session').get(reference_id)
        if (session?.user_id !== user.id) throw notFound('No local session found')
        // Segment ids need to be unique only within their session: segment 7 of session s is
        // stored as s/7.
        const id = `${reference_id}/${live.segment_id}`
        const sentences = records.of('transcript_sentence')
        // A sender that heard no answer sends the same segment again.
        if (sentences.get(id)) return
        // The device sends only the distance from the start. With a session begun at 10:00:00, a
        // start_ms of 90000 gives 10:01:30.
        const start_timestamp = new Date(Date.parse(session.started_at) + live.start_ms).toISOString()
        const speaker_user_id = live.speaker_role === 'seller' ? user.id : null
        // An end before the start counts as no duration: from 5000 to 4000 gives 0, not -1000.
        const duration_ms = Math.max(0, live.end_ms - live.start_ms)
        sentences.put({ id, meeting_id: session.meeting_id, text, speaker, speaker_user_id, start_timestamp, duration_ms, seq: live.seq })
        const { started_at } = records.of('meeting').get(session.meeting_id)!
        const fields = { has_transcript: true, is_recorded: true, started_at: started_at ?? session.started_at }
        // This has to come before `leaveMeeting`, which reads has_transcript. Otherwise a planned
        // meeting whose first sentence comes late would still pass for unrecorded.
        records.of('meeting').change(session.meeting_id, fields)
        // A completed session stays closed, and its meeting is only settled again. Any other gets
        // a new timer, and is reopened if it was left.
        if (session.status === 'COMPLETED') leaveMeeting(records, session)
        else deviceSessions.noteSign(session)
        insightAgents.follow(session.meeting_id)
      }
    }
  }
}
