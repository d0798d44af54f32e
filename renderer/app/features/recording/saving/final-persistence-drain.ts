import type { SpeechOrigin } from '#shared/recording/recording-events.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'

/** Twice the time that the retries of one save take. */
export const DEFAULT_DRAIN_STALL_MS = 16_000

export type DrainOutcome = 'drained' | 'timed_out'

/** Knows the saves that are under way, for whoever has to wait for them. */
function createFinalPersistenceDrain() {
  const inFlight = new Map<Promise<unknown>, SpeechOrigin>()
  return {
    track(origin: SpeechOrigin, attempt: Promise<unknown>): void {
      const settled: Promise<unknown> = Promise.allSettled([attempt]).then(() => inFlight.delete(settled))
      inFlight.set(settled, origin)
    },

    /** Waits for as long as these saves settle, one way or the other. It gives up when none has for so long. */
    async whenDrained(isAwaited: (origin: SpeechOrigin) => boolean, stallMs = DEFAULT_DRAIN_STALL_MS): Promise<DrainOutcome> {
      const awaited = () => [...inFlight].flatMap(([settled, origin]) => (isAwaited(origin) ? settled : []))
      try {
        while (awaited().length > 0) await withTimeout(Promise.race(awaited()), stallMs)
        return 'drained'
      } catch {
        return 'timed_out'
      }
    }
  }
}

export const finalPersistenceDrain = createFinalPersistenceDrain()
