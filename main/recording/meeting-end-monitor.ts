import { logger } from '../core/log/logger.ts'
import type { RecordedCall } from '../meetings/call/recorded-call.ts'

const log = logger.child({ service: 'MeetingEndMonitor' })

const CHECK_INTERVAL_MS = 15_000
export const SILENCE_TIMEOUT_MS = 15 * 60_000
const CALENDAR_END_QUIET_MS = 2 * 60_000

/** Ends a recording in a room where nobody is any more: after a long silence, or a short one once the calendar says it is over. */
export class MeetingEndMonitor {
  readonly #onAutoStop: (reason: 'silence' | 'calendar_end') => void
  readonly #call: RecordedCall
  readonly #checkTimer = setInterval(() => this.check(), CHECK_INTERVAL_MS)
  #lastActivityAt = Date.now()
  #lastCheckAt = Date.now()

  /** The monitor runs at once. */
  constructor(onAutoStop: (reason: 'silence' | 'calendar_end') => void, call: RecordedCall) {
    this.#onAutoStop = onAutoStop
    this.#call = call
  }

  stop(): void {
    clearInterval(this.#checkTimer)
  }

  noteActivity(): void {
    this.#lastActivityAt = Date.now()
  }

  check(): void {
    const now = Date.now()
    // While the computer sleeps nothing is heard, which is no silence, unless nobody has come back for long.
    const sleptFor = Math.max(0, now - this.#lastCheckAt - CHECK_INTERVAL_MS)
    if (sleptFor < SILENCE_TIMEOUT_MS) this.#lastActivityAt = Math.min(now, this.#lastActivityAt + sleptFor)
    // A user who speaks right after a long sleep is back for something else.
    else this.#lastActivityAt = Math.min(this.#lastActivityAt, this.#lastCheckAt)
    this.#lastCheckAt = now
    // While a meeting app holds the call, nothing ends the recording here.
    if (this.#call.current?.isLive) return
    const quietFor = now - this.#lastActivityAt
    const pastEndBy = now - this.#call.scheduledEndAt
    if (quietFor >= SILENCE_TIMEOUT_MS) {
      log.warn('No audio for %dms — triggering auto-stop', quietFor)
      this.#end('silence')
    } else if (pastEndBy >= 0 && quietFor >= CALENDAR_END_QUIET_MS) {
      log.info('Past scheduled end by %dms and quiet for %dms — triggering auto-stop', pastEndBy, quietFor)
      this.#end('calendar_end')
    }
  }

  #end(reason: 'silence' | 'calendar_end'): void {
    this.stop()
    this.#onAutoStop(reason)
  }
}
