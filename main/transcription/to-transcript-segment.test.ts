/*
 * Checks how a segment frame of the gateway becomes a transcript segment, with one full frame as
 * the base over which the cases spread their changes.
 */
import { expect, it } from 'vitest'
import type { SegmentFrame } from '#packages/transcription-protocol/index.ts'
import { toTranscriptSegment } from './to-transcript-segment.ts'

const frame: SegmentFrame = {
  type: 'segment',
  stream_id: 'str-1',
  provider_epoch: 0,
  sequence: 9,
  window_sequence: 7,
  text: ' Hello there\n',
  is_final: true,
  start_ms: 1250.5,
  end_ms: 2000,
  track: 1,
  language_code: 'en',
  speaker: 'B',
  words: [{ word: 'Hello', start_ms: 1250.5, end_ms: 1500, confidence: null }],
  recording_id: null,
  unacknowledged_handoff_ms: null
}

it('tells what was said and when, in an id that the partials of a window share', () => {
  // The id joins stream str-1, epoch 0, track 1 and window 7 but leaves out sequence 9; it ends in
  // f for a final segment and p for a partial.
  expect(toTranscriptSegment(frame)).toEqual({
    id: 'gw-str-1|0|1|7-f',
    speaker: 'Speaker 2',
    text: 'Hello there',
    startTime: 1250.5,
    endTime: 2000,
    isHost: false,
    words: [{ text: 'Hello', start_timestamp: 1250.5, end_timestamp: 1500, confidence: 0 }]
  })
  expect(toTranscriptSegment({ ...frame, is_final: false, words: null })).toMatchObject({ id: 'gw-str-1|0|1|7-p', words: [] })
})

// A track outranks the name: track 1 with B gives Speaker 2. Without a track the trimmed name
// counts, and a blank one falls back to Speaker 1, who is then not the host.
it.each([
  [0, 'B', 'Speaker 1', true],
  [1, 'B', 'Speaker 2', false],
  [null, ' Jana ', 'Jana', false],
  [null, '  ', 'Speaker 1', false],
  [null, null, 'Speaker 1', false]
] as const)('labels the speaker of track %s, whom the gateway calls %j', (track, speaker, label, isHost) => {
  expect(toTranscriptSegment({ ...frame, track, speaker })).toMatchObject({ speaker: label, isHost })
})
