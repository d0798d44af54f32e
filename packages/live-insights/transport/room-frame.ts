/*
 * Checks raw room messages against one schema per frame type, chosen by the `type` field, and
 * yields a typed frame or null. Each type builds on a common base with the protocol version and
 * the meeting id.
 */
import * as z from 'zod'
import { identifier, viewVersionSchema } from '../view/agent-view.ts'

export const ROOM_PROTOCOL_VERSION = 2

const frame = z.object({ protocol_version: z.literal(ROOM_PROTOCOL_VERSION), meeting_id: identifier })

/**
 * The version may be null here and in a heartbeat, but not in a change frame.
 */
const readyFrameSchema = frame.extend({ type: z.literal('ready'), view_version: viewVersionSchema.nullable() })
const agentViewChangedFrameSchema = frame.extend({
  type: z.literal('agent_view.changed'),
  event_id: z.string().min(1),
  view_version: viewVersionSchema,
  occurred_at: z.string().min(1)
})
const heartbeatFrameSchema = frame.extend({
  type: z.literal('heartbeat'),
  view_version: viewVersionSchema.nullable(),
  interval_ms: z.int().positive()
})
const accessRevokedFrameSchema = frame.extend({ type: z.literal('access_revoked') })

const roomFrameSchema = z.discriminatedUnion('type', [
  readyFrameSchema,
  agentViewChangedFrameSchema,
  heartbeatFrameSchema,
  accessRevokedFrameSchema
])

/** The room only announces versions; the view itself is always read. */
export type RoomFrame = z.infer<typeof roomFrameSchema>

export function parseRoomFrame(message: unknown): RoomFrame | null {
  try {
    // Text is decoded first, anything else is checked as it is; broken JSON and a failed check
    // both end as null.
    return roomFrameSchema.parse(typeof message === 'string' ? JSON.parse(message) : message)
  } catch {
    return null
  }
}
