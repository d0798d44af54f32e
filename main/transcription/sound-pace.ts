import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises'

/** Sound comes ten times a second. After so long without any, the app or the machine has stood still. */
const STANDSTILL_MS = 500
/** What was said during a standstill then comes far faster than it can be spoken. */
const CATCH_UP_MS = 250
const LOOK_INTERVAL_MS = 25
/** What is said comes up to so much later. */
export const DELAY_MS = 1000

interface Standstill {
  /** When the app went on. */
  endedAt: number
  /** How much was to come by then of what had been said. Nothing when the microphone was opened anew. */
  lateMs: number
  /** How much had been heard before. */
  heardMs: number
  /** How far the clock was ahead before. */
  clockAhead: number
}

/** How much an open microphone has brought, beside the clock. */
export class SoundPace {
  #heardMs = 0
  #heardAt = performance.now()
  /** How far the clock was ahead then. */
  #clockAhead = clockAhead()
  readonly #standstills: Standstill[] = []

  note(durationMs: number): void {
    // A microphone takes its time to open.
    const isFirst = this.#standstills.at(-1)?.heardMs === this.#heardMs
    if (this.#standsStill && !isFirst) this.#standstills.push(this.#standstill)
    this.#heardMs += durationMs
    this.#awaitNext()
  }

  /** The microphone is opened anew. Nothing is to come of what was said before. */
  reopen(): void {
    this.#awaitNext()
    this.#standstills.push({ ...this.#standstill, lateMs: 0 })
  }

  get heardMs(): number {
    return this.#heardMs
  }

  /** How much of what was said until now is still to come. */
  get lateMs(): number {
    return this.#restMs + performance.now() - this.#heardAt
  }

  /**
   * How much it will have brought of what was said until then, in milliseconds since the epoch. That is all, unless the app has stood
   * still since.
   */
  heardUntil(time: number): number {
    const standstills = this.#standsStill ? [...this.#standstills, this.#standstill] : this.#standstills
    let untilMs = this.#heardMs + this.lateMs
    for (const { endedAt, lateMs, heardMs, clockAhead: aheadBefore } of standstills.toReversed()) {
      // The clock can have been set forward since, or the computer has slept. Set before, it can make the time one that is still to come.
      const at = Math.min(time - Math.min(aheadBefore, clockAhead()), performance.now() + DELAY_MS)
      const sinceMs = at - (endedAt - lateMs)
      // What was late before the microphone was opened anew tells nothing of what was said since.
      if (lateMs === 0 && sinceMs >= 0) break
      // On a busy machine the rest comes slowly, for up to as long again. Whatever the clock says, what was heard before was said before.
      if (sinceMs < 2 * lateMs) untilMs = heardMs + Math.max(0, sinceMs)
    }
    return untilMs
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

  /** From now on it counts as late when nothing comes. */
  #awaitNext(): void {
    this.#heardAt = performance.now()
    this.#clockAhead = clockAhead()
  }

  get #standsStill(): boolean {
    return performance.now() - this.#heardAt > STANDSTILL_MS
  }

  /** The one that is over when the next sound comes. */
  get #standstill(): Standstill {
    return { endedAt: performance.now(), lateMs: this.lateMs, heardMs: this.#heardMs, clockAhead: this.#clockAhead }
  }

  /** How much was still to come after the last standstill when the last sound was heard. */
  get #restMs(): number {
    const last = this.#standstills.at(-1)
    if (!last) return 0
    const sinceMs = this.#heardAt - last.endedAt
    const caughtUpMs = this.#heardMs - last.heardMs
    // What comes no faster than it is spoken has caught up, or the rest is lost.
    return caughtUpMs > 2 * sinceMs ? Math.max(0, last.lateMs + sinceMs - caughtUpMs) : 0
  }
}

/** How far the clock of the day is ahead of the one that nobody sets. */
function clockAhead(): number {
  return Date.now() - performance.now()
}
