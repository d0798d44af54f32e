import type { ChannelCount, TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'

type Track = TranscriptWindowIdentity['track']

export interface CoverageSnapshot {
  tracks: Track[]
  /** Up to where each track is saved, in milliseconds. */
  persisted: [track: Track, endMs: number][]
  watermarkMs: number
}

/** Keeps how far each track's transcript is saved at the backend. */
export class RecordingCoverage {
  readonly #savedThroughMs = new Map<Track, number>()
  /** Of the current stream; none before the first. */
  #tracks: readonly Track[] = []
  #timelineOffsetMs = 0

  /** Everything before the offset counts as covered. What is known of the tracks holds as long as their number stays the same. */
  beginStream({ channels, timelineOffsetMs }: { channels: ChannelCount; timelineOffsetMs: number }): void {
    if (channels !== this.#tracks.length) this.#savedThroughMs.clear()
    this.#tracks = channels === 2 ? [0, 1] : [null]
    this.#timelineOffsetMs = timelineOffsetMs
  }

  /** Notes a saved final; they can be reported in any order. */
  recordPersistedFinal({ track }: Pick<TranscriptWindowIdentity, 'track'>, endMs: number): void {
    this.#savedThroughMs.set(track, Math.max(endMs, this.#savedThroughMs.get(track) ?? 0))
  }

  /** Up to here the transcript of every track is saved. */
  get resumeOffsetMs(): number {
    if (this.#tracks.length === 0) return this.#timelineOffsetMs
    return Math.min(...this.#tracks.map((track) => Math.max(this.#timelineOffsetMs, this.#savedThroughMs.get(track) ?? 0)))
  }

  snapshot(): CoverageSnapshot {
    return { tracks: [...this.#tracks], persisted: [...this.#savedThroughMs], watermarkMs: this.resumeOffsetMs }
  }
}
