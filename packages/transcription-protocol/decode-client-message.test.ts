/*
 * Runs the decoder for client texts over frames it must take and frames it must refuse. Nearly all
 * cases spread one valid start frame and change a field or two, so a refusal can be traced to that
 * change. Refusals are matched on the code alone, which leaves the wording of the detail free.
 */
import { describe, expect, it } from 'vitest'
import { decodeClientMessage } from './decode-client-message.ts'

const audio = { encoding: 'pcm_s16le', sample_rate_hz: 16_000, channels: 2 }
const start = {
  type: 'start',
  protocol_version: 1,
  stream_id: 'str-1',
  profile: 'desktop_meeting',
  audio,
  timeline_offset_ms: 0,
  recording_id: 'rec-1'
}

/**
 * Going through JSON drops keys set to undefined, so `recording_id: undefined` below arrives as a
 * missing field.
 */
const decode = (frame: unknown) => decodeClientMessage(JSON.stringify(frame))

describe('decodeClientMessage', () => {
  it.each([
    start,
    { ...start, audio: { ...audio, channels: 1 }, timeline_offset_ms: 61_250 },
    { ...start, provider: 'deepgram', model: 'nova-3', language_mode: 'single', language_code: 'pt-BR', vocabulary: ['Kiroa'] },
    { ...start, language_mode: 'multilingual', vocabulary: [] },
    { type: 'finalize', stream_id: 'str-1' }
  ])('takes %j', (frame) => {
    expect(decode(frame)).toEqual({ ok: true, frame })
  })

  // The version is compared before the schema runs, hence its own code. "mobile_meeting" fails
  // because it inherits 2 channels from the base frame, and 101 terms are one more than the
  // vocabulary may hold.
  it.each([
    ['unsupported_protocol', { ...start, protocol_version: 2 }],
    ['invalid_start', { ...start, stream_id: 'a b' }],
    ['invalid_start', { ...start, profile: 'podcast' }],
    ['invalid_start', { ...start, profile: 'mobile_meeting' }],
    ['invalid_start', { ...start, audio: { ...audio, sample_rate_hz: 48_000 } }],
    ['invalid_start', { ...start, timeline_offset_ms: 12.5 }],
    ['invalid_start', { ...start, recording_id: undefined }],
    ['invalid_start', { ...start, provider: 'deepgram' }],
    ['invalid_start', { ...start, language_mode: 'single' }],
    ['invalid_start', { ...start, language_mode: 'multilingual', language_code: 'de' }],
    ['invalid_start', { ...start, vocabulary: Array(101).fill('word') }],
    ['invalid_start', { ...start, surprise: true }],
    ['invalid_command', { type: 'finalize' }],
    ['invalid_command', { type: 'pause' }],
    ['invalid_command', null],
    ['invalid_command', []]
  ])('answers %s to %j', (code, frame) => {
    expect(decode(frame)).toMatchObject({ ok: false, code })
  })

  // The parse error must come back as a result, not be thrown.
  it('answers invalid_command to what is no JSON', () => {
    expect(decodeClientMessage('{')).toMatchObject({ ok: false, code: 'invalid_command' })
  })
})
