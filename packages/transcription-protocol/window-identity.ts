import type { SegmentFrame } from './server-frames.ts'

/**
 * Which window of speech a segment belongs to. All partials of a window and its final carry the same identity. The windows of
 * one track from one provider connection of one stream form a lane.
 */
export interface TranscriptWindowIdentity {
  streamId: string
  /** Rises with each new connection between the gateway and its provider. */
  providerEpoch: number
  /** 0 the microphone, 1 the computer's sound, null when the stream has one channel. */
  track: 0 | 1 | null
  windowSequence: number
}

export function windowIdentityFrom(frame: SegmentFrame): TranscriptWindowIdentity {
  return { streamId: frame.stream_id, providerEpoch: frame.provider_epoch, track: frame.track, windowSequence: frame.window_sequence }
}

export function laneKeyOf({ streamId, providerEpoch, track }: TranscriptWindowIdentity): string {
  return `${streamId}|${providerEpoch}|${track ?? 'mono'}`
}

export function windowKeyOf(window: TranscriptWindowIdentity): string {
  return `${laneKeyOf(window)}|${window.windowSequence}`
}

/** Under this key the highest provider epoch of a stream and track is kept. */
export function epochScopeKeyOf({ streamId, track }: TranscriptWindowIdentity): string {
  return `${streamId}|${track ?? 'mono'}`
}

/** Whether two windows belong to one track of one stream, whatever their provider epochs. */
export function sameLaneScope(a: TranscriptWindowIdentity, b: TranscriptWindowIdentity): boolean {
  return a.streamId === b.streamId && a.track === b.track
}

/** Sorts the windows of a track: negative when the first comes before the second. */
export function compareWindowProgress(a: TranscriptWindowIdentity, b: TranscriptWindowIdentity): number {
  return a.providerEpoch - b.providerEpoch || a.windowSequence - b.windowSequence
}
