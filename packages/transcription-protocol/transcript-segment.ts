import * as z from 'zod'

const count = z.int().min(0)

/**
 * Which window of speech a segment belongs to. All partials of a window and its final carry the same identity. The windows of
 * one track from one provider connection of one stream form a lane.
 */
export const transcriptWindowSchema = z.object({
  streamId: z.string().min(1).max(128),
  /** Rises with each new connection between the gateway and its provider. */
  providerEpoch: count,
  /** 0 the microphone, 1 the computer's sound, null when the stream has one channel. */
  track: z.literal([0, 1, null]),
  windowSequence: count
})

/**
 * A piece of the transcript as the app shows, keeps and saves it. Times are milliseconds on the recording's timeline. It is on disk until
 * it is saved, also from an earlier version of the app: a new field needs a default.
 */
export const transcriptSegmentSchema = z.object({
  id: z.string(),
  speaker: z.string(),
  text: z.string(),
  startTime: z.number(),
  endTime: z.number(),
  /** Spoken into this computer's microphone. */
  isHost: z.boolean(),
  words: z.array(z.object({ text: z.string(), start_timestamp: z.number(), end_timestamp: z.number(), confidence: z.number() }))
})

/** A page's word that the backend has the final of this window. */
export const transcriptPersistedSchema = z.object({ window: transcriptWindowSchema, endMs: count })

export type TranscriptWindowIdentity = z.infer<typeof transcriptWindowSchema>
export type TranscriptSegment = z.infer<typeof transcriptSegmentSchema>
export type TranscriptPersisted = z.infer<typeof transcriptPersistedSchema>

export interface RealtimeTranscriptEvent {
  segment: TranscriptSegment
  isPartial: boolean
  /** Not every stream says which window its speech belongs to. */
  window?: TranscriptWindowIdentity | null
}
