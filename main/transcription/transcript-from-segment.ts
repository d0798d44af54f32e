import {
  type RealtimeTranscriptEvent,
  type SegmentFrame,
  type TranscriptWindowIdentity,
  windowKeyOf
} from '#packages/transcription-protocol/index.ts'

/** Turns what the gateway heard into the app's own piece of transcript. A name given here takes the place of the speaker's label. */
export function transcriptFromSegment(frame: SegmentFrame, speakerName?: string): RealtimeTranscriptEvent {
  const window = windowIdentityFrom(frame)
  return {
    segment: {
      id: `gw-${windowKeyOf(window)}-${frame.is_final ? 'f' : 'p'}`,
      speaker: speakerName ?? speakerLabel(frame),
      text: frame.text.trim(),
      startTime: frame.start_ms,
      endTime: frame.end_ms,
      isHost: frame.track === 0,
      words: (frame.words ?? []).map(({ word, start_ms, end_ms, confidence }) => ({
        text: word,
        start_timestamp: start_ms,
        end_timestamp: end_ms,
        confidence: confidence ?? 0
      }))
    },
    isPartial: !frame.is_final,
    window
  }
}

function windowIdentityFrom(frame: SegmentFrame): TranscriptWindowIdentity {
  return { streamId: frame.stream_id, providerEpoch: frame.provider_epoch, track: frame.track, windowSequence: frame.window_sequence }
}

/** Two tracks tell the two sides of the call apart; with one track only the gateway can know who speaks. */
function speakerLabel({ track, speaker }: SegmentFrame): string {
  if (track === null) return speaker?.trim() || 'Speaker 1'
  return track === 0 ? 'Speaker 1' : 'Speaker 2'
}
