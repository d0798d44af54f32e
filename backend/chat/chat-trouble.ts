import * as z from 'zod'

/** The connection breaks, a frame is left out, the room falls silent, the credential runs out, or a resync is asked for. */
const Trouble = z.enum(['drop', 'skip', 'stall', 'expire', 'resync'])
export type Trouble = z.infer<typeof Trouble>

export const ChatTroubleOrder = z.strictObject({
  /** Each happens once, in place of the first chunk with this number that a room is about to send. */
  cuts: z.array(z.strictObject({ trouble: Trouble, atSeq: z.int().min(0) })).optional(),
  /** Happens to every new connection until the next order. */
  always: Trouble.optional(),
  /** Replies begin after so many milliseconds, and without an id. Until then the room says that nothing streams. */
  lateMs: z.int().min(0).optional()
})
export type ChatTroubleOrder = z.infer<typeof ChatTroubleOrder>
