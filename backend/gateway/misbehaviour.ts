import * as z from 'zod'
import { CLOSE_CODE_SESSION_EXPIRED, CLOSE_CODE_SESSION_INVALID, PROTOCOL_ERROR_CODES } from '#packages/transcription-protocol/index.ts'

/** What can go wrong with a stream. */
const troubleSchema = z.discriminatedUnion('kind', [
  /** The connection breaks without a word. */
  z.strictObject({ kind: z.literal('drop') }),
  /** The connection stands, but nothing is read or answered any more. */
  z.strictObject({ kind: z.literal('stall') }),
  /** Every answer comes this much later. */
  z.strictObject({ kind: z.literal('late'), ms: z.int().min(0) }),
  /** The gateway reports a failure; to a stream that isn't ready yet, in one write with `ready`. */
  z.strictObject({ kind: z.literal('error'), code: z.enum(PROTOCOL_ERROR_CODES) }),
  /** The session is rejected as expired or as invalid. */
  z.strictObject({ kind: z.literal('close'), code: z.literal([CLOSE_CODE_SESSION_EXPIRED, CLOSE_CODE_SESSION_INVALID]) })
])

export type Trouble = z.infer<typeof troubleSchema>

/** How tests ask the gateway for trouble. */
export const misbehaviourSchema = z.strictObject({
  /** Befalls all open streams at once. */
  now: troubleSchema.optional(),
  /** Befalls the next streams as they connect, one each. */
  next: z.array(troubleSchema).optional(),
  /** So many requests for a session are refused. */
  refuseSessions: z.int().min(0).optional()
})

export type Misbehaviour = z.infer<typeof misbehaviourSchema>
