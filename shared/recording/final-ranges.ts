import type { TranscriptSegment, TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'

/** A stretch of the recording's timeline. Its end is no part of it. */
interface Span {
  startMs: number
  endMs: number
}

/** The stretch of a track that a final of some stream covers. */
export interface FinalRange extends Span, Pick<TranscriptWindowIdentity, 'streamId' | 'track'> {}

export function rangeOf({ streamId, track }: TranscriptWindowIdentity, { startTime, endTime }: TranscriptSegment): FinalRange {
  return { streamId, track, startMs: startTime, endMs: endTime }
}

function rangesOverlap(a: Span, b: Span): boolean {
  return a.startMs < b.endMs && b.startMs < a.endMs
}

/** Two streams that cover the same time of one track have heard the same speech. */
function isCrossStreamDuplicate(a: FinalRange, b: FinalRange): boolean {
  return a.track === b.track && rangesOverlap(a, b)
}

/** The ranges of a recording's finals, by stream, so that a search costs no more in the fourth hour than in the first. */
export class FinalRanges<Range extends FinalRange = FinalRange> {
  readonly #streams = new Map<string, { ranges: Set<Range>; endMs: number }>()

  add(range: Range): void {
    const stream = this.#streams.get(range.streamId) ?? { ranges: new Set<Range>(), endMs: range.endMs }
    stream.ranges.add(range)
    stream.endMs = Math.max(stream.endMs, range.endMs)
    this.#streams.set(range.streamId, stream)
  }

  delete(range: Range): void {
    this.#streams.get(range.streamId)?.ranges.delete(range)
  }

  /** The first range in which another stream has heard the same speech. */
  findCrossStreamDuplicate(arriving: FinalRange): Range | undefined {
    for (const [streamId, { ranges, endMs }] of this.#streams) {
      // A stream that was replaced soon lies wholly behind the new one.
      if (streamId === arriving.streamId || endMs <= arriving.startMs) continue
      for (const range of ranges) if (isCrossStreamDuplicate(range, arriving)) return range
    }
    return undefined
  }
}
