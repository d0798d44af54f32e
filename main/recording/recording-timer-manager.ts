import { logger } from '../core/log/logger.ts'

const log = logger.child({ service: 'RecordingTimerManager' })

const MINUTE_MS = 60_000
const MAX_DURATION_MS = 4 * 60 * MINUTE_MS
/** What the notices call it. */
export const MAX_DURATION_NAME = 'four-hour'
export const WARNING_LEAD_MINUTES = 15
const CHECK_INTERVAL_MS = MINUTE_MS
const QUIET_PERIOD_MS = MINUTE_MS
/** A timer that comes later than this tells of a sleep of the computer, in which nobody could be heard. */
const QUIET_TIMER_SLACK_MS = 5000

export interface RecordingTimerCallbacks {
  onAutoStop: (reason: 'max_duration') => void
  /** The limit is near. */
  onWarning: () => void
  onQuietStateChanged: (isQuiet: boolean) => void
  /** Nobody has finished a sentence for a while. */
  onQuietWarning: () => void
  /** Whether words may have been heard that nobody has read yet. Then nothing is known of silence. */
  isBehind: () => boolean
}

/** Ends a recording after four hours, and notices when nobody speaks. */
export class RecordingTimerManager {
  readonly #callbacks: RecordingTimerCallbacks
  readonly #startedAt = Date.now()
  readonly #checkTimer = setInterval(() => this.#check(), CHECK_INTERVAL_MS)
  /** Started anew with every sentence. */
  #quietTimer = setTimeout(() => this.#noteQuiet(), QUIET_PERIOD_MS)
  #quietSince = Date.now()
  #warningFired = false

  /** The timers run at once. */
  constructor(callbacks: RecordingTimerCallbacks) {
    this.#callbacks = callbacks
    log.info('Started (max=%dmin)', MAX_DURATION_MS / MINUTE_MS)
  }

  stop(): void {
    clearInterval(this.#checkTimer)
    clearTimeout(this.#quietTimer)
  }

  /** Somebody has finished a sentence. */
  noteTranscript(): void {
    this.#waitForQuiet()
    this.#callbacks.onQuietStateChanged(false)
  }

  /** The connection has gone or come. Without it no sentence can come, whoever speaks, so what was told of silence holds no longer. */
  noteConnection(): void {
    this.noteTranscript()
  }

  #waitForQuiet(): void {
    this.#quietSince = Date.now()
    clearTimeout(this.#quietTimer)
    this.#quietTimer = setTimeout(() => this.#noteQuiet(), QUIET_PERIOD_MS)
  }

  #noteQuiet(): void {
    const hasSlept = Date.now() - this.#quietSince > QUIET_PERIOD_MS + QUIET_TIMER_SLACK_MS
    if (hasSlept || this.#callbacks.isBehind()) return this.#waitForQuiet()
    this.#callbacks.onQuietStateChanged(true)
    this.#callbacks.onQuietWarning()
  }

  #check(): void {
    const elapsed = Date.now() - this.#startedAt
    if (elapsed >= MAX_DURATION_MS) {
      log.warn('Max duration reached (%dmin) — triggering auto-stop', MAX_DURATION_MS / MINUTE_MS)
      this.stop()
      this.#callbacks.onAutoStop('max_duration')
    } else if (!this.#warningFired && elapsed >= MAX_DURATION_MS - WARNING_LEAD_MINUTES * MINUTE_MS) {
      log.info('Approaching max duration (%dmin lead) — warning user', WARNING_LEAD_MINUTES)
      this.#warningFired = true
      this.#callbacks.onWarning()
    }
  }
}
