import { withTimeout } from '../../../base/time/with-timeout.ts'

/** Twice the time that the retries of one save take. */
export const DEFAULT_DRAIN_STALL_MS = 16_000

export type DrainOutcome = 'drained' | 'timed_out'

/** Knows the saves that are under way, for whoever has to wait for them. */
export class FinalPersistenceDrain {
  readonly #inFlight = new Set<Promise<unknown>>()

  track(attempt: Promise<unknown>): void {
    const settled: Promise<unknown> = Promise.allSettled([attempt]).then(() => this.#inFlight.delete(settled))
    this.#inFlight.add(settled)
  }

  /** Waits for as long as saves settle, one way or the other. It gives up when none has for so long. */
  async whenDrained(stallMs = DEFAULT_DRAIN_STALL_MS): Promise<DrainOutcome> {
    try {
      while (this.#inFlight.size > 0) await withTimeout(Promise.race(this.#inFlight), stallMs)
      return 'drained'
    } catch {
      return 'timed_out'
    }
  }
}

export const finalPersistenceDrain = new FinalPersistenceDrain()
