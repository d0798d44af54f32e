import * as z from 'zod'

const count = z.int().min(0)

/** Which window of speech a page or a stored sentence speaks of. */
export const transcriptWindow = z.object({
  streamId: z.string().min(1).max(128),
  providerEpoch: count,
  track: z.union([z.literal(0), z.literal(1), z.null()]),
  windowSequence: count
})
