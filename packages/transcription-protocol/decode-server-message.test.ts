/*
 * Checks how texts from the gateway are decoded: which frames pass, what fills the gaps, and the
 * exact code and detail of each refusal. One minimal valid frame per type serves as the base, and
 * the cases override or remove single fields of it. Details are compared word for word, so a
 * changed message in the schemas has to be changed here too.
 */
import { describe, expect, it } from 'vitest'
import { decodeServerMessage } from './decode-server-message.ts'

/**
 * Holds just the required fields. Whatever a test expects beyond them was filled in by the
 * decoder.
 */
const ready = { type: 'ready', stream_id: 'str-1', protocol_version: 1, provider_epoch: 0, track_count: 2 }
/**
 * Leaves out `codes` and `requested_codes`, the two fields of the language that may be absent.
 */
const language = {
  mode: 'single',
  code: 'de',
  requested_mode: 'single',
  requested_code: 'de',
  source: 'client_preference',
  honored: true,
  unhonored_reason: null
}
/**
 * `language_code` and `speaker` are null but present: unlike `words` or `recording_id`, they may
 * not be left out.
 */
const segment = {
  type: 'segment',
  stream_id: 'str-1',
  provider_epoch: 0,
  sequence: 3,
  window_sequence: 2,
  text: 'Hello',
  is_final: true,
  start_ms: 0,
  end_ms: 900,
  track: 1,
  language_code: null,
  speaker: null
}
/**
 * `confidence` follows the same rule: null is accepted, a missing key is not.
 */
const word = { word: 'Hello', start_ms: 0, end_ms: 900, confidence: null }
const status = {
  type: 'status',
  stream_id: 'str-1',
  status: 'provider_ready',
  provider_epoch: 1,
  buffered_audio_ms: 0,
  delivery_uncertain_bytes: 0
}
/**
 * A null `stream_id` is valid in this frame alone; the other types need a non-empty string.
 */
const error = { type: 'error', stream_id: null, code: 'internal_error', retryable: true }
const finalized = { type: 'finalized', stream_id: 'str-1', last_segment_sequence: 4 }

const decode = (frame: unknown) => decodeServerMessage(JSON.stringify(frame))
/**
 * Returns a copy without the field, so the shared base frames stay intact for the other cases.
 */
const without = (frame: object, field: string) => Object.fromEntries(Object.entries(frame).filter(([key]) => key !== field))

describe('decodeServerMessage', () => {
  // `toEqual` pins the whole frame, so a newly added default would fail here. `toMatchObject` is
  // used for ready and status, where further fields such as `model` are also filled with null and
  // are not listed.
  it('reads the smallest frames, with null for what is not said', () => {
    expect(decode(ready)).toMatchObject({
      ok: true,
      frame: { ...ready, recording_id: null, unacknowledged_handoff_ms: null, provider: null, language: { source: 'default', mode: null } }
    })
    expect(decode(segment)).toEqual({ ok: true, frame: { ...segment, words: null, recording_id: null, unacknowledged_handoff_ms: null } })
    expect(decode(status)).toMatchObject({ ok: true, frame: { ...status, adapter_version: null } })
    expect(decode(error)).toEqual({ ok: true, frame: { ...error, recording_id: null } })
    expect(decode(finalized)).toEqual({ ok: true, frame: { ...finalized, recording_id: null } })
  })

  // Times need only be numbers: fractions, negatives and an end before the start pass, as does an
  // empty text. An unknown error code passes too, since only its characters and length are
  // checked.
  it.each([
    { ...ready, language, provider: 'deepgram', unacknowledged_handoff_ms: 12 },
    { ...segment, start_ms: 1250.5, end_ms: -3, text: '', track: null },
    { ...segment, words: [word, { ...word, confidence: 0.5 }] },
    { ...error, code: 'a_code_of_tomorrow' }
  ])('takes what the protocol allows: %j', (frame) => {
    expect(decode(frame)).toMatchObject({ ok: true, frame })
  })

  // The opposite of client frames, where an unknown key is an error: here it is stripped and the
  // frame still decodes.
  it('drops fields that the protocol does not name', () => {
    const answer = decode({ ...finalized, secret: 1 })
    expect(answer.ok && answer.frame).not.toHaveProperty('secret')
  })

  // The cases follow the order of the checks. An array is an object to `typeof` and needs its own
  // test, "start" is a type only clients send, and "toString" would be found by a lookup that also
  // saw inherited properties.
  it.each([
    ['{', 'malformed_json', 'frame is not valid JSON'],
    ['[]', 'not_an_object', 'frame is not a JSON object'],
    ['null', 'not_an_object', 'frame is not a JSON object'],
    ['{"type":7}', 'missing_type', 'frame is missing its type discriminator'],
    ['{"type":"start"}', 'unknown_type', 'frame type is not a known server message type'],
    ['{"type":"toString"}', 'unknown_type', 'frame type is not a known server message type']
  ])('refuses %s', (text, code, detail) => {
    expect(decodeServerMessage(text)).toEqual({ ok: false, code, detail })
  })

  // Only the first problem is reported, in the order of the schema's fields: `{ type: 'finalized'
  // }` lacks two fields, but the detail names `stream_id`. Limits are tested one past the edge,
  // with 129 characters for a provider and 65 for an error code. Problems inside `language` share
  // one detail, and those in `words` don't say which entry is at fault. A null `language` is
  // refused although a missing one is fine.
  it.each([
    [{ ...ready, stream_id: '' }, 'ready.stream_id must be a non-empty string'],
    [{ ...ready, protocol_version: '1' }, 'ready.protocol_version must be 1'],
    [{ ...ready, protocol_version: 2 }, 'ready.protocol_version must be 1'],
    [{ ...ready, provider_epoch: 1.5 }, 'ready.provider_epoch must be a non-negative integer'],
    [{ ...ready, track_count: 3 }, 'ready.track_count must be 1 or 2'],
    [{ ...ready, recording_id: 'a b' }, 'ready.recording_id must be null or match the bounded opaque pattern'],
    [{ ...ready, unacknowledged_handoff_ms: -1 }, 'ready.unacknowledged_handoff_ms must be a non-negative integer or null'],
    [{ ...ready, provider: 'p'.repeat(129) }, 'ready.provider must be null or match the bounded opaque pattern'],
    [{ ...ready, language: null }, 'ready.language is malformed'],
    [{ ...ready, language: without(language, 'honored') }, 'ready.language is malformed'],
    [{ ...ready, language: { ...language, codes: [1] } }, 'ready.language is malformed'],
    [{ ...segment, sequence: -1 }, 'segment.sequence must be a non-negative integer'],
    [without(segment, 'text'), 'segment.text must be a string'],
    [{ ...segment, is_final: 1 }, 'segment.is_final must be a boolean'],
    [without(segment, 'end_ms'), 'segment.start_ms and segment.end_ms must be numbers'],
    [without(segment, 'track'), 'segment.track must be 0, 1, or null'],
    [{ ...segment, track: 2 }, 'segment.track must be 0, 1, or null'],
    [without(segment, 'language_code'), 'segment.language_code must be a string or null'],
    [without(segment, 'speaker'), 'segment.speaker must be a string or null'],
    [{ ...segment, words: 'Hello' }, 'segment.words must be an array or null'],
    [{ ...segment, words: [[]] }, 'segment.words entries must be objects'],
    [{ ...segment, words: [word, without(word, 'word')] }, 'segment.words[].word must be a string'],
    [{ ...segment, words: [without(word, 'end_ms')] }, 'segment.words[].start_ms and words[].end_ms must be numbers'],
    [{ ...segment, words: [without(word, 'confidence')] }, 'segment.words[].confidence must be a number or null'],
    [{ ...status, status: 'asleep' }, 'status.status is not a known stream status'],
    [without(status, 'buffered_audio_ms'), 'status.buffered_audio_ms must be a non-negative integer'],
    [without(error, 'stream_id'), 'error.stream_id must be a non-empty string or null'],
    [{ ...error, code: 'c'.repeat(65) }, 'error.code must match the bounded opaque pattern'],
    [{ ...error, retryable: 'yes' }, 'error.retryable must be a boolean'],
    [without(finalized, 'last_segment_sequence'), 'finalized.last_segment_sequence must be a non-negative integer'],
    [{ type: 'finalized' }, 'finalized.stream_id must be a non-empty string']
  ])('refuses %j', (frame, detail) => {
    expect(decode(frame)).toEqual({ ok: false, code: 'invalid_field', detail })
  })

  // `JSON.stringify` would write Infinity as null, so the number is put into the text by hand.
  // `JSON.parse` reads 1e999 as Infinity, which the number schema refuses.
  it('refuses a number too large for a double', () => {
    const text = JSON.stringify(segment).replace('"end_ms":900', '"end_ms":1e999')
    expect(decodeServerMessage(text)).toMatchObject({ ok: false, detail: 'segment.start_ms and segment.end_ms must be numbers' })
  })
})
