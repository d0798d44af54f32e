import type { LiveViewSyncPolicy } from './sync-policy.ts'

export interface Clock {
  now(): number
  /** Answers with the way to cancel. */
  schedule(callback: () => void, ms: number): () => void
}

export const SYSTEM_CLOCK: Clock = {
  now: () => Date.now(),
  schedule(callback, ms) {
    const timer = setTimeout(callback, ms)
    return () => clearTimeout(timer)
  }
}

/** The timers that end when the room is no longer followed. A retry and the hold go on. */
export const FOLLOW_TIMERS = ['poll', 'reconcile', 'reconnect', 'connectTimeout', 'watchdog', 'unavailable'] as const
type TimerSlot = (typeof FOLLOW_TIMERS)[number] | 'retry' | 'holdMin' | 'holdMax'

/** The timers of one sync, at most one for each purpose, and the delays that chance spreads. */
export class SyncTimers {
  readonly #clock: Clock
  readonly #random: () => number
  readonly #policy: LiveViewSyncPolicy
  readonly #timers = new Map<TimerSlot, () => void>()

  constructor(clock: Clock, random: () => number, policy: LiveViewSyncPolicy) {
    this.#clock = clock
    this.#random = random
    this.#policy = policy
  }

  now(): number {
    return this.#clock.now()
  }

  has(slot: TimerSlot): boolean {
    return this.#timers.has(slot)
  }

  set(slot: TimerSlot, ms: number, callback: () => void): void {
    this.cancel(slot)
    const cancel = this.#clock.schedule(() => {
      if (this.#timers.get(slot) !== cancel) return
      this.#timers.delete(slot)
      callback()
    }, ms)
    this.#timers.set(slot, cancel)
  }

  cancel(...slots: TimerSlot[]): void {
    for (const slot of slots) {
      this.#timers.get(slot)?.()
      this.#timers.delete(slot)
    }
  }

  cancelAll(): void {
    this.cancel(...this.#timers.keys())
  }

  backoff(attempt: number): number {
    const ceiling = Math.min(this.#policy.backoffMaxMs, this.#policy.backoffBaseMs * 2 ** Math.min(attempt, 30))
    return Math.round(ceiling * (0.5 + 0.5 * this.#random()))
  }

  jittered(ms: number): number {
    return Math.round(ms * (0.8 + 0.4 * this.#random()))
  }
}
