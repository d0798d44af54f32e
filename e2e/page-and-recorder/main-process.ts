type Callback = (...values: unknown[]) => void
type Start = (callback: Callback, ms?: number, ...values: unknown[]) => NodeJS.Timeout

/** Where its code lies, and what stands in for it. */
const CODE = new RegExp(`${new URL('../../main/', import.meta.url).pathname}|/scripted-microphone`)

/** Both processes have the clock of the test. While the main process stands still, its timers wait, and what is sent to it. */
export class MainProcess {
  /** Resolves when it goes on, unless it does anyway. */
  standstill: Promise<void> | undefined
  #goOn = () => {}
  /** What it would have done meanwhile, mostly by its timers. */
  readonly #due = new Map<unknown, () => void>()

  /** Once the clock is the test's, until that is over. */
  constructor() {
    const { setTimeout, setInterval, clearTimeout } = globalThis
    const clear: typeof clearTimeout = (timer) => {
      this.#due.delete(timer)
      clearTimeout(timer)
    }
    globalThis.setTimeout = this.#follow(setTimeout)
    globalThis.setInterval = this.#follow(setInterval)
    globalThis.clearTimeout = globalThis.clearInterval = Object.assign(clear, clearTimeout)
  }

  /** Has it do this now, or when it goes on. */
  do(act: () => void, key: unknown = act): void {
    if (this.standstill) this.#due.set(key, act)
    else act()
  }

  standStill(): void {
    this.standstill = new Promise((resolve) => (this.#goOn = resolve))
  }

  goOn(): void {
    this.standstill = undefined
    // Each can clear others.
    for (const [timer, act] of this.#due) {
      this.#due.delete(timer)
      act()
    }
    this.#goOn()
  }

  #follow<T extends typeof setTimeout | typeof setInterval>(start: T): T {
    const follow: Start = (callback, ms, ...values) => {
      const caller = new Error().stack!.split('\n')[2]!
      if (!CODE.test(caller)) return (start as Start)(callback, ms, ...values)
      const timer = (start as Start)(() => this.do(() => callback(...values), timer), ms)
      return timer
    }
    return Object.assign(follow, start)
  }
}
