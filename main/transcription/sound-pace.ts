import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises'

/** Sound comes ten times a second. After so long without any, the app or the machine has stood still. */
const STANDSTILL_MS = 500
/** What was said during a standstill then comes far faster than it can be spoken. */
const CATCH_UP_MS = 250
const LOOK_INTERVAL_MS = 25

/** How much an open microphone has brought, beside the clock. */
export class SoundPace {
  #heardMs = 0
  #heardAt = performance.now()
  /** How far the clock was ahead then. */
  #clockAhead = clockAhead()
  /** When the app last went on after a standstill, how much had been heard before, and how much was to come. Without one, that is all. */
  #goneOn = { at: -Infinity, heardMs: Infinity, lateMs: 0, clockAhead: 0 }

  note(durationMs: number): void {
    const now = performance.now()
    if (now - this.#heardAt > STANDSTILL_MS)
      this.#goneOn = { at: now, heardMs: this.#heardMs, lateMs: this.lateMs, clockAhead: this.#clockAhead }
    this.#heardAt = now
    this.#clockAhead = clockAhead()
    this.#heardMs += durationMs
  }

  get heardMs(): number {
    return this.#heardMs
  }

  /** How much of what was said until now is still to come. */
  get lateMs(): number {
    const { at, heardMs, lateMs } = this.#goneOn
    const sinceMs = this.#heardAt - at
    const caughtUpMs = this.#heardMs - heardMs
    // What comes no faster than it is spoken has caught up, or the rest is lost.
    const restMs = caughtUpMs > 2 * sinceMs ? Math.max(0, lateMs + sinceMs - caughtUpMs) : 0
    return restMs + performance.now() - this.#heardAt
  }

  /** How much it will have brought of what was said until then, in milliseconds since the epoch. */
  heardUntil(time: number): number {
    const { at, heardMs, lateMs } = this.#goneOn
    const now = performance.now()
    // On a busy machine the rest can be slow for a while.
    const saidMs = now - at < lateMs ? heardMs + lateMs + now - at : this.#heardMs + this.lateMs
    const before = now - this.#heardAt > STANDSTILL_MS ? { heardMs: this.#heardMs, clockAhead: this.#clockAhead } : this.#goneOn
    // The clock can have been set forward since, or the computer has slept.
    const setByMs = Math.max(0, clockAhead() - before.clockAhead)
    // Whatever the clock says, what was heard before the standstill was said before.
    return Math.max(before.heardMs, saidMs - Math.max(0, Date.now() - setByMs - time))
  }

  /** Whether that is more than usual, since the app has stood still. */
  get isBehind(): boolean {
    return this.lateMs > STANDSTILL_MS
  }

  /** Resolves when that is there which is waited for, or when no more comes than is being said. */
  async catchUp(isWhole: () => boolean): Promise<void> {
    let heardMs: number
    do {
      heardMs = this.#heardMs
      // By the time of a turn that took long, the pause would be over already.
      await nextTurn()
      for (let ms = 0; ms < CATCH_UP_MS && !isWhole(); ms += LOOK_INTERVAL_MS) await delay(LOOK_INTERVAL_MS)
    } while (!isWhole() && this.#heardMs - heardMs > 2 * CATCH_UP_MS)
  }
}

/** How far the clock of the day is ahead of the one that nobody sets. */
function clockAhead(): number {
  return Date.now() - performance.now()
}
