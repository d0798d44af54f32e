/*
 * Zod schemas for the two frames a client sends, with the types inferred from them so that check
 * and type stay in step. Both objects are strict, so an unknown key fails the parse instead of
 * being dropped. The refinements on the start frame tie fields together: "mobile_meeting" with 2
 * channels fails because its limit is 1, and a language code is required with the mode "single"
 * and refused otherwise, also when no mode is given.
 */
import * as z from 'zod'
import { AUDIO_ENCODING, AUDIO_SAMPLE_RATE_HZ, PROFILE_CHANNELS } from './audio-format.ts'
import { isLanguageCode, LANGUAGE_MODES } from './language-preference.ts'
import { isWellFormedIdentityValue } from './opaque-values.ts'
import { PROTOCOL_VERSION } from './protocol-constants.ts'
import { MAX_VOCABULARY_ENTRIES, MAX_VOCABULARY_ENTRY_LENGTH } from './vocabulary.ts'

/**
 * Checks without changing the value: 1 to 128 characters from a fixed set, so "a b" fails on its
 * space.
 */
const opaque = z.custom<string>(isWellFormedIdentityValue, 'must match the bounded opaque pattern')

/** The first frame of a stream. */
export const startFrameSchema = z
  .strictObject({
    type: z.literal('start'),
    protocol_version: z.literal(PROTOCOL_VERSION),
    stream_id: opaque,
    profile: z.enum(['desktop_meeting', 'mobile_meeting']),
    audio: z.strictObject({
      encoding: z.literal(AUDIO_ENCODING),
      sample_rate_hz: z.literal(AUDIO_SAMPLE_RATE_HZ),
      channels: z.literal([1, 2])
    }),
    /** Where the first audio of this stream lies on the recording's timeline. */
    timeline_offset_ms: z.int().min(0),
    recording_id: opaque,
    provider: opaque.optional(),
    model: opaque.optional(),
    language_mode: z.enum(LANGUAGE_MODES).optional(),
    language_code: z.custom<string>(isLanguageCode, 'is not a language code').optional(),
    vocabulary: z.array(z.string().min(1).max(MAX_VOCABULARY_ENTRY_LENGTH)).max(MAX_VOCABULARY_ENTRIES).optional()
  })
  .refine(({ profile, audio }) => audio.channels <= PROFILE_CHANNELS[profile], 'has more channels than its profile')
  .refine(({ provider, model }) => (provider === undefined) === (model === undefined), 'needs provider and model together')
  .refine(
    ({ language_mode, language_code }) => (language_mode === 'single') === (language_code !== undefined),
    'needs a language code with the mode "single", and only then'
  )

/** Asks for the last segments. No audio follows it. */
export const finalizeFrameSchema = z.strictObject({
  type: z.literal('finalize'),
  stream_id: opaque
})

/**
 * The refinements leave no trace in this type: it lets a provider stand without a model, which
 * only parsing refuses.
 */
export type StartFrame = z.infer<typeof startFrameSchema>
export type FinalizeFrame = z.infer<typeof finalizeFrameSchema>
export type ClientFrame = StartFrame | FinalizeFrame
