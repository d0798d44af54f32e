const CLOCK_RETENTION_MS = 2 * 60 * 60_000
const CLOCK_ANCHOR_SPACING_MS = 1000
const CLOCK_GAP_TOLERANCE_MS = 500

export interface ClockAnchor {
  wallMs: number
  recordingMs: number
}

/** Tells the time of day at which a moment of the recording was heard. The recording's own time counts the audio that is sent. */
export class RecordingClock {
  /** Within a run, which is never empty, both times advance together. */
  #runs: ClockAnchor[][] = []
  #breakPending = false

  anchor({ wallMs, recordingMs }: ClockAnchor): void {
    const anchor = { wallMs, recordingMs }
    const run = this.#runs.at(-1)
    if (!run || this.#breakPending || !continues(run.at(-1)!, anchor)) this.#runs.push([anchor])
    else if (run.length > 1 && wallMs - run.at(-2)!.wallMs < CLOCK_ANCHOR_SPACING_MS) run[run.length - 1] = anchor
    else run.push(anchor)
    this.#breakPending = false
    this.#forgetBefore(wallMs - CLOCK_RETENTION_MS)
  }

  markDiscontinuity(): void {
    this.#breakPending = true
  }

  /** At a break one moment of the recording has two times: what starts there belongs after the break, what ends there before it. */
  toWallMs(recordingMs: number, edge: 'start' | 'end' = 'end'): number | undefined {
    const reaches = ({ recordingMs: endMs }: ClockAnchor) => (edge === 'start' ? endMs > recordingMs : endMs >= recordingMs)
    const run = this.#runs.find((anchors) => reaches(anchors.at(-1)!)) ?? this.#runs.at(-1)
    return run && interpolate(run, recordingMs)
  }

  runCount(): number {
    return this.#runs.length
  }

  #forgetBefore(cutoffMs: number): void {
    for (const run of this.#runs) while (run.length > 1 && run[0]!.wallMs < cutoffMs) run.shift()
    this.#runs = this.#runs.filter((run) => run.at(-1)!.wallMs >= cutoffMs)
  }
}

function continues(last: ClockAnchor, next: ClockAnchor): boolean {
  const audioMs = next.recordingMs - last.recordingMs
  return audioMs >= 0 && next.wallMs - last.wallMs - audioMs <= CLOCK_GAP_TOLERANCE_MS
}

function interpolate(run: readonly ClockAnchor[], recordingMs: number): number {
  const [first, last] = [run[0]!, run.at(-1)!]
  if (recordingMs <= first.recordingMs) return first.wallMs + recordingMs - first.recordingMs
  if (recordingMs >= last.recordingMs) return last.wallMs + recordingMs - last.recordingMs
  // From the end, near which the moment lies.
  const index = run.findLastIndex((anchor) => anchor.recordingMs < recordingMs)
  const [before, after] = [run[index]!, run[index + 1]!]
  return before.wallMs + ((recordingMs - before.recordingMs) / (after.recordingMs - before.recordingMs)) * (after.wallMs - before.wallMs)
}
