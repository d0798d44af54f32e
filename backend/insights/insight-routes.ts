/*
 * Serves the view of a meeting, takes reviews of its items and hears from the recording device how
 * far it has got. Reading a view runs a pass over the saved sentences first, while a pause or
 * finish only stores the report and schedules a pass. Reviews are left to the agents, which
 * compare versions and answer with the item as it stands.
 */
import { Hono } from 'hono'
import * as z from 'zod'
import { ITEM_ACTIONS, parseViewVersion } from '#packages/live-insights/index.ts'
import type { BackendParts } from '../backend-parts.ts'
import { conflict, invalid, notFound } from '../http/problem.ts'
import { readBody } from '../http/read-body.ts'
import { objectType } from '../lists/object-types.ts'
import { findEditableMeeting, findMeeting } from '../meetings/find-meeting.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import { insightRoomTroubleSchema } from './insight-rooms.ts'
import { presentView } from './present-view.ts'

const reviewSchema = z.strictObject({ action: z.enum(ITEM_ACTIONS), expected_version: z.int() })
const captureSchema = z.strictObject({
  recording_session_id: z.string(),
  action: z.enum(['heartbeat', 'pause', 'finish']),
  last_seq: z.int().min(0)
})

/** The operations of the live insights: the view of a meeting, reviews of its items, and the reports of the device that records it. */
export function insightRoutes(parts: BackendParts) {
  const { records, insightAgents, deviceSessions } = parts
  return new Hono<SignedInEnvironment>()
    .basePath('/api/v1/live_insight_agents/meetings/:meetingId')
    .get('/view', (context) => {
      const user = context.get('user')
      const meeting = findMeeting(parts, user, context.req.param('meetingId'))
      // The revision is the view's version here.
      const cursor = context.req.query('since_view_version') ?? context.req.query('since_revision')
      const since = parseViewVersion(cursor)
      if (cursor !== undefined && since === null) throw invalid('The cursor has to be a whole number.')
      // The pass runs within the request, so the answer does not depend on the delayed one. It can
      // raise the version and thereby send an announcement to the rooms.
      const view = insightAgents.pass(meeting)
      // With a cursor of 3, version 3 is answered by an empty 204 and version 4 by the whole view.
      // A meeting that is not live gets its view whatever the cursor.
      if (view.is_live && since !== null && view.version <= since) return context.body(null, 204)
      const canEdit = objectType('meeting').isEditable?.(meeting, user) === true
      return context.json(presentView(view, insightAgents.itemsOf(meeting.id), canEdit))
    })
    .post('/items/:itemId/actions', async (context) => {
      const { action, expected_version } = await readBody(context, reviewSchema)
      const meeting = findEditableMeeting(parts, context.get('user'), context.req.param('meetingId'))
      return context.json(insightAgents.review(meeting.id, context.req.param('itemId'), action, expected_version))
    })
    .post('/capture', async (context) => {
      const { recording_session_id, action, last_seq } = await readBody(context, captureSchema)
      const session = records.of('local_session').get(recording_session_id)
      // A session that is unknown, somebody else's or of another meeting gets the same answer.
      if (session?.user_id !== context.get('user').id || session.meeting_id !== context.req.param('meetingId')) {
        throw notFound('No local session found')
      }
      if (action === 'heartbeat') {
        if (session.status === 'COMPLETED') throw conflict('The session has ended')
        deviceSessions.noteSign(session)
      } else if (action === 'finish' || session.capture?.action !== 'finish') {
        // The next pass compares last_seq with the sentences saved from the last session. With 5
        // reported and 4 saved the analysis counts as running, unless the meeting itself is
        // completed.
        records.of('local_session').change(session.id, { capture: { action, last_seq } })
        insightAgents.follow(session.meeting_id)
      }
      return context.body(null, 204)
    })
}

/** Lets a developer cut the insights rooms. */
export function insightRoomTroubleRoute({ insightRooms }: BackendParts): Hono {
  return new Hono().post('/development/insight-rooms', async (context) => {
    // The setting holds until another request changes it.
    insightRooms.misbehave(await readBody(context, insightRoomTroubleSchema))
    return context.json({})
  })
}
