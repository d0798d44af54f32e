/*
 * Turns each close or error of a socket into a decision, which the caller has to carry out;
 * nothing here dials or closes. One ConnectionAttempt has to live through a dial and its redials,
 * because it remembers when reconnecting began and whether a close has already dealt with a
 * failure. The retry count comes from outside with each close.
 */
import { WS_CLOSE_CODES } from '../model/index.ts'
import { msSince } from './room-log.ts'

export const MAX_RECONNECT_RETRIES = 5

const EXHAUSTION_REASONS = {
  'pre-open': 'pre_open_retries_exhausted',
  '1006': 'retries_exhausted',
  'post-open-synthetic': 'post_open_synthetic_retries_exhausted',
  'post-open-clean': 'post_open_clean_retries_exhausted'
} as const

/** Only a label: every close counts against the socket's one retry count. */
type RetryBucket = keyof typeof EXHAUSTION_REASONS

export type CloseDecision =
  | { kind: 'stale' | 'resync-fallback' | 'keep-alive' | 'teardown-silent' }
  | { kind: 'reconnect-scheduled'; bucket: RetryBucket; phase: 'scheduled' | 'retrying'; attemptStartedAt: number }
  | { kind: 'abort-retries-exhausted'; bucket: RetryBucket; wasPreOpen: boolean; reason: string; durationMs: number | null }

interface Sockets {
  /** The socket that fired. */
  ps: object
  currentWs: object | null
}

interface CloseFacts extends Sockets {
  event: { code: unknown }
  wasPreOpen: boolean
  streamControllerActive: boolean
  keepStreamAlive: boolean
  /** The redials of the socket, with the one that follows this close. */
  retryCount: number
}

/**
 * The order matters: a close before the opening is "pre-open" whatever its code. After it, the
 * abnormal code gives "1006", another number such as 1000 "post-open-clean", and no number
 * "post-open-synthetic".
 */
function bucketForRetry(wasPreOpen: boolean, code: unknown): RetryBucket {
  if (wasPreOpen) return 'pre-open'
  if (code === WS_CLOSE_CODES.ABNORMAL) return '1006'
  return typeof code === 'number' ? 'post-open-clean' : 'post-open-synthetic'
}

const exhaustionReasonForBucket = (bucket: RetryBucket) => EXHAUSTION_REASONS[bucket]

/** Decides what each close and each error means, for one dial and all its redials. */
export class ConnectionAttempt {
  #opened = false
  /** A failure reaches us as a close and then as an error; the close has dealt with it. */
  #closeOwnsIncident = false
  /**
   * Null while no reconnecting is under way. It keeps the time of the first close through all
   * redials, until it is cleared.
   */
  #reconnectStartedAt: number | null = null

  getOpened(): boolean {
    return this.#opened
  }

  markOpened(): void {
    this.#opened = true
  }

  getReconnectStartedAt(): number | null {
    return this.#reconnectStartedAt
  }

  clearReconnectStartedAt(): void {
    this.#reconnectStartedAt = null
  }

  decideClose({ event, wasPreOpen, ps, currentWs, streamControllerActive, keepStreamAlive, retryCount }: CloseFacts): CloseDecision {
    // Set before any return, so the error that follows is ignored whatever was decided here, even
    // for a stale socket.
    this.#closeOwnsIncident = true
    // Must come before the steps that change the start time, or a replaced socket could end the
    // reconnecting of the current one.
    if (ps !== currentWs) return { kind: 'stale' }
    // Stands before the check for an active stream, so a resync is answered even when nobody is
    // reading.
    if (event.code === WS_CLOSE_CODES.RESYNC_REQUIRED) {
      this.clearReconnectStartedAt()
      return { kind: 'resync-fallback' }
    }
    if (!streamControllerActive) return { kind: 'teardown-silent' }
    if (keepStreamAlive) return { kind: 'keep-alive' }

    const bucket = bucketForRetry(wasPreOpen, event.code)
    // A count of 4 still leads to a redial, a count of 5 gives up.
    if (retryCount < MAX_RECONNECT_RETRIES) {
      // Read before the next line fills the start time, or the first close would already be
      // "retrying". With closes at 1000 and 3000 ms, both decisions carry 1000, the second as
      // "retrying".
      const phase = this.#reconnectStartedAt === null ? 'scheduled' : 'retrying'
      this.#reconnectStartedAt ??= Date.now()
      return { kind: 'reconnect-scheduled', bucket, phase, attemptStartedAt: this.#reconnectStartedAt }
    }
    // Has to be measured before the start time is cleared.
    const durationMs = msSince(this.#reconnectStartedAt)
    this.clearReconnectStartedAt()
    return { kind: 'abort-retries-exhausted', bucket, wasPreOpen, reason: exhaustionReasonForBucket(bucket), durationMs }
  }

  decideError({ ps, currentWs }: Sockets): { kind: 'stomp-ignored' | 'stale' | 'abort-setup-failed' } {
    if (!this.#closeOwnsIncident) return { kind: ps === currentWs ? 'abort-setup-failed' : 'stale' }
    // One close excuses one error. A further error without a new close is judged by its socket
    // again.
    this.#closeOwnsIncident = false
    return { kind: 'stomp-ignored' }
  }
}
