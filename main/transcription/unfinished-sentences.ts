import { compareWindowProgress, epochScopeKeyOf, type SegmentFrame, windowIdentityFrom } from '#packages/transcription-protocol/index.ts'

/** The sentences of a recording that have been half heard, one a track as on the screen. */
export class UnfinishedSentences {
  /** What each track of each stream has brought last. */
  readonly #latest = new Map<string, SegmentFrame>()

  get latest(): SegmentFrame[] {
    return [...this.#latest.values()]
  }

  note(frame: SegmentFrame): void {
    // The screen, too, keeps the words when a blank partial comes after them.
    if (!frame.is_final && !frame.text.trim()) return
    const window = windowIdentityFrom(frame)
    const latest = this.#latest.get(epochScopeKeyOf(window))
    const lead = latest ? compareWindowProgress(window, windowIdentityFrom(latest)) : 1
    if (lead > 0 || (lead === 0 && !latest?.is_final)) this.#latest.set(epochScopeKeyOf(window), frame)
  }

  /** Hands over what all streams but this one have left. Nothing of theirs is expected any more. */
  takeAllBut(streamId?: string): SegmentFrame[] {
    const left = [...this.#latest].filter(([, frame]) => frame.stream_id !== streamId)
    for (const [track] of left) this.#latest.delete(track)
    return left.flatMap(([, frame]) => (frame.is_final ? [] : frame))
  }
}
