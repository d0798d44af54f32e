import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { detach } from '../../core/detach.ts'

const HEARTBEAT_INTERVAL_MS = 30_000

/** This Mac's right to send the account's texts. The backend numbers it; the app never counts itself. */
export interface Lease {
  connectionId: string
  leaseGeneration: number
}

/**
 * The time from one change of direction to the next: a connect, the holding of a lease, or the wait for one. Its lease, timer and
 * requests end with it.
 */
export class Epoch {
  lease: Lease | undefined
  consecutiveHeartbeatFailures = 0
  /** The run that proves this Mac's key, while there is one. */
  deviceVerification: Promise<ImessageConnectionSnapshot> | undefined
  readonly #controller = new AbortController()
  #heartbeatTimer: NodeJS.Timeout | undefined

  /** For the requests of this epoch, whose answers no longer count once it is over. */
  get signal(): AbortSignal {
    return this.#controller.signal
  }

  /** Takes the step at the pace of the heartbeat, in place of what was repeated before. */
  repeat(step: () => Promise<unknown>): void {
    this.pause()
    this.#heartbeatTimer = setInterval(() => detach(step(), 'keep the iMessage lease'), HEARTBEAT_INTERVAL_MS)
  }

  pause(): void {
    clearInterval(this.#heartbeatTimer)
  }

  end(): void {
    this.pause()
    this.#controller.abort()
  }
}
