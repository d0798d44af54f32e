import { withTimeout } from '../../../base/time/with-timeout.ts'

/** Twice the time that the retries of one save take. */
export const DEFAULT_DRAIN_STALL_MS = 16_000

export type DrainOutcome = 'drained' | 'timed_out'

/** Knows the saves that are under way, for whoever has to wait for them. */
function createFinalPersistenceDrain() {
  const inFlight = new Set<Promise<unknown>>()
  return {
    track(attempt: Promise<unknown>): void {
      const settled: Promise<unknown> = Promise.allSettled([attempt]).then(() => inFlight.delete(settled))
      inFlight.add(settled)
    },

    /** Waits for as long as saves settle, one way or the other. It gives up when none has for so long. */
    async whenDrained(stallMs = DEFAULT_DRAIN_STALL_MS): Promise<DrainOutcome> {
      try {
        while (inFlight.size > 0) await withTimeout(Promise.race(inFlight), stallMs)
        return 'drained'
      } catch {
        return 'timed_out'
      }
    }
  }
}

export const finalPersistenceDrain = createFinalPersistenceDrain()
