import type { SegmentFrame } from './server-frames.ts'
import type { TranscriptWindowIdentity } from './transcript-segment.ts'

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
