import * as z from 'zod'
import { LANGUAGE_MODES } from './language-preference.ts'
import { isWellFormedErrorCode, isWellFormedIdentityValue } from './opaque-values.ts'

const LANGUAGE_SELECTION_SOURCES = ['policy_forced', 'client_preference', 'default'] as const
const STREAM_STATUSES = ['provider_reconnecting', 'provider_ready'] as const

// The message of each field completes "<frame type>.": "ready.protocol_version must be 1".

const text = (field: string) => z.string(`${field} must be a string`)
const nonEmptyText = (field: string) => z.custom<string>(isNonEmptyString, `${field} must be a non-empty string`)
const textOrNull = (field: string) => z.string(`${field} must be a string or null`).nullable()
const flag = (field: string) => z.boolean(`${field} must be a boolean`)
const wholeNumber = (field: string) => z.custom<number>(isNonNegativeInteger, `${field} must be a non-negative integer`)

/** Whether a field is absent or null makes no difference: whoever reads the frame finds null. */
const decodeOptional = <T>(schema: z.ZodType<T>) => schema.nullish().transform((value) => value ?? null)
const optionalWholeNumber = (field: string) =>
  decodeOptional(z.custom<number>(isNonNegativeInteger, `${field} must be a non-negative integer or null`))
const decodeIdentityField = (field: string) =>
  decodeOptional(z.custom<string>(isWellFormedIdentityValue, `${field} must be null or match the bounded opaque pattern`))

const identityFields = {
  provider: decodeIdentityField('provider'),
  model: decodeIdentityField('model'),
  adapter_version: decodeIdentityField('adapter_version')
}

const languageMode = z.enum(LANGUAGE_MODES).nullable()
const languageCodes = decodeOptional(z.array(z.string()))
const languageProvenanceSchema = z.object({
  mode: languageMode,
  code: z.string().nullable(),
  codes: languageCodes,
  requested_mode: languageMode,
  requested_code: z.string().nullable(),
  requested_codes: languageCodes,
  source: z.enum(LANGUAGE_SELECTION_SOURCES),
  honored: z.boolean().nullable(),
  unhonored_reason: z.string().min(1).nullable()
})

/** The gateway's account of the language: what is in force, what was asked for, who decided, and why a wish was not met. */
export type LanguageProvenance = z.infer<typeof languageProvenanceSchema>

const UNSAID_LANGUAGE: LanguageProvenance = {
  mode: null,
  code: null,
  codes: null,
  requested_mode: null,
  requested_code: null,
  requested_codes: null,
  source: 'default',
  honored: null,
  unhonored_reason: null
}

const wordSchema = z.object(
  {
    word: text('words[].word'),
    start_ms: z.number('words[].start_ms and words[].end_ms must be numbers'),
    end_ms: z.number('words[].start_ms and words[].end_ms must be numbers'),
    confidence: z.number('words[].confidence must be a number or null').nullable()
  },
  'words entries must be objects'
)

/** What the gateway sends, each frame with its fields in the order in which they are checked. */
export const serverFrameSchemas = {
  /** The stream is open: from now on audio is taken. */
  ready: z.object({
    type: z.literal('ready'),
    stream_id: nonEmptyText('stream_id'),
    protocol_version: z.literal(1, 'protocol_version must be 1'),
    provider_epoch: wholeNumber('provider_epoch'),
    track_count: z.literal([1, 2], 'track_count must be 1 or 2'),
    recording_id: decodeIdentityField('recording_id'),
    unacknowledged_handoff_ms: optionalWholeNumber('unacknowledged_handoff_ms'),
    ...identityFields,
    language: languageProvenanceSchema.optional().transform((language) => language ?? UNSAID_LANGUAGE)
  }),

  /** What is heard in one window of one track: partials first, then one final. */
  segment: z.object({
    type: z.literal('segment'),
    stream_id: nonEmptyText('stream_id'),
    provider_epoch: wholeNumber('provider_epoch'),
    sequence: wholeNumber('sequence'),
    window_sequence: wholeNumber('window_sequence'),
    text: text('text'),
    is_final: flag('is_final'),
    /** Milliseconds on the recording's timeline. */
    start_ms: z.number('start_ms and segment.end_ms must be numbers'),
    end_ms: z.number('start_ms and segment.end_ms must be numbers'),
    track: z.literal([0, 1, null], 'track must be 0, 1, or null'),
    language_code: textOrNull('language_code'),
    speaker: textOrNull('speaker'),
    words: decodeOptional(z.array(wordSchema, 'words must be an array or null')),
    recording_id: decodeIdentityField('recording_id'),
    unacknowledged_handoff_ms: optionalWholeNumber('unacknowledged_handoff_ms')
  }),

  /** How the gateway's connection to its provider is. */
  status: z.object({
    type: z.literal('status'),
    stream_id: nonEmptyText('stream_id'),
    status: z.enum(STREAM_STATUSES, 'status is not a known stream status'),
    provider_epoch: wholeNumber('provider_epoch'),
    buffered_audio_ms: wholeNumber('buffered_audio_ms'),
    delivery_uncertain_bytes: wholeNumber('delivery_uncertain_bytes'),
    recording_id: decodeIdentityField('recording_id'),
    unacknowledged_handoff_ms: optionalWholeNumber('unacknowledged_handoff_ms'),
    ...identityFields
  }),

  error: z.object({
    type: z.literal('error'),
    stream_id: z.custom<string>(isNonEmptyString, 'stream_id must be a non-empty string or null').nullable(),
    code: z.custom<string>(isWellFormedErrorCode, 'code must match the bounded opaque pattern'),
    retryable: flag('retryable'),
    recording_id: decodeIdentityField('recording_id')
  }),

  /** The answer to `finalize`: no more segments will come. */
  finalized: z.object({
    type: z.literal('finalized'),
    stream_id: nonEmptyText('stream_id'),
    last_segment_sequence: wholeNumber('last_segment_sequence'),
    recording_id: decodeIdentityField('recording_id')
  })
}

type FrameOf<Type extends keyof typeof serverFrameSchemas> = z.infer<(typeof serverFrameSchemas)[Type]>

export type ReadyFrame = FrameOf<'ready'>
export type SegmentFrame = FrameOf<'segment'>
export type StatusFrame = FrameOf<'status'>
export type ErrorFrame = FrameOf<'error'>
export type FinalizedFrame = FrameOf<'finalized'>
export type ServerFrame = ReadyFrame | SegmentFrame | StatusFrame | ErrorFrame | FinalizedFrame

export type StreamStatus = StatusFrame['status']

/** Who transcribes a stream, as far as the gateway says. */
export type StreamIdentity = Pick<ReadyFrame, keyof typeof identityFields>

export function streamIdentityOf({ provider, model, adapter_version }: StreamIdentity): StreamIdentity {
  return { provider, model, adapter_version }
}

function isNonEmptyString(value: unknown): boolean {
  return typeof value === 'string' && value !== ''
}

function isNonNegativeInteger(value: unknown): boolean {
  return Number.isInteger(value) && (value as number) >= 0
}
