import {
  type SegmentFrame,
  type TranscriptSegment,
  type TranscriptWindowIdentity,
  windowIdentityFrom,
  windowKeyOf
} from '#packages/transcription-protocol/index.ts'

/** Turns what the gateway heard into the app's own piece of transcript. */
export function toTranscriptSegment(frame: SegmentFrame): TranscriptSegment {
  const { label, isHost } = speakerForTrack({ track: frame.track, gatewaySpeaker: frame.speaker })
  return {
    id: `gw-${windowKeyOf(windowIdentityFrom(frame))}-${frame.is_final ? 'f' : 'p'}`,
    speaker: label,
    text: frame.text.trim(),
    startTime: frame.start_ms,
    endTime: frame.end_ms,
    isHost,
    words: (frame.words ?? []).map(({ word, start_ms, end_ms, confidence }) => ({
      text: word,
      start_timestamp: start_ms,
      end_timestamp: end_ms,
      confidence: confidence ?? 0
    }))
  }
}

/** Two tracks tell the two sides of the call apart; with one track only the gateway can know who speaks. */
function speakerForTrack(voice: { track: TranscriptWindowIdentity['track']; gatewaySpeaker: string | null }) {
  if (voice.track === null) return { label: voice.gatewaySpeaker?.trim() || 'Speaker 1', isHost: false }
  return voice.track === 0 ? { label: 'Speaker 1', isHost: true } : { label: 'Speaker 2', isHost: false }
}
