import type { ChannelCount, TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'

type Track = TranscriptWindowIdentity['track']

/** Keeps how far each track's transcript is saved at the backend. */
export class RecordingCoverage {
  readonly #savedThroughMs = new Map<Track, number>()
  #tracks: readonly Track[] = [null]
  #timelineOffsetMs = 0

  /** Everything before the offset counts as covered. What is known of the tracks holds as long as their number stays the same. */
  beginStream({ channels, timelineOffsetMs }: { channels: ChannelCount; timelineOffsetMs: number }): void {
    if (channels !== this.#tracks.length) this.#savedThroughMs.clear()
    this.#tracks = channels === 2 ? [0, 1] : [null]
    this.#timelineOffsetMs = timelineOffsetMs
  }

  /** Notes a saved final; they can be reported in any order. */
  notePersistedFinal(track: Track, endMs: number): void {
    this.#savedThroughMs.set(track, Math.max(endMs, this.#savedThroughMs.get(track) ?? 0))
  }

  /** Up to here the transcript of every track is saved. */
  get watermarkMs(): number {
    return Math.min(...this.#tracks.map((track) => Math.max(this.#timelineOffsetMs, this.#savedThroughMs.get(track) ?? 0)))
  }
}
