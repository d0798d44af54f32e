/*
 * Watches one socket at a time by sending pings and comparing their times with the last pong.
 * Nothing here listens to the socket, so the owner must report each pong through recordPong. After
 * start, an interval judges the previous ping and sends the next; forceCheck brings such a tick
 * forward, and probe sets a shorter deadline of its own. Each path to a dead peer stops the watch
 * first, so one start reports at most one.
 */
import type { ChatTransportLogger } from './room-log.ts'

export const WS_OPEN_STATE = 1
const DEFAULT_HEARTBEAT_INTERVAL_MS = 30_000
const DEFAULT_MAX_MISSED_PONGS = 2
const PROBE_TIMEOUT_MS = 2500

interface HeartbeatOptions {
  log: ChatTransportLogger
  getChatId: () => string
  isStreaming: () => boolean
  onDeadPeer: () => void
  intervalMs?: number
  maxMissedPongs?: number
}

interface WatchedSocket {
  readonly readyState: number
  send(text: string): unknown
}

/** Finds out that a socket which looks open leads nowhere any more. */
export class Heartbeat {
  readonly #options: HeartbeatOptions
  readonly #intervalMs: number
  #socket: WatchedSocket | undefined
  #timer: ReturnType<typeof setInterval> | undefined
  #probeTimer: ReturnType<typeof setTimeout> | undefined
  #lastPingTime: number | null = null
  #lastPongTime: number | null = null
  #missedPongs = 0
  #lastForceCheckAt: number | null = null

  constructor(options: HeartbeatOptions) {
    this.#options = options
    this.#intervalMs = options.intervalMs ?? DEFAULT_HEARTBEAT_INTERVAL_MS
  }

  start(socket: WatchedSocket): void {
    this.stop()
    // Times of an earlier socket must not count for this one: an old ping would otherwise be
    // judged at the first tick.
    this.#lastPingTime = this.#lastPongTime = this.#lastForceCheckAt = null
    this.#missedPongs = 0
    this.#socket = socket
    this.#timer = setInterval(() => this.#tick(), this.#intervalMs)
  }

  /** The snapshot stays, for the log of the close. */
  stop(): void {
    clearInterval(this.#timer)
    clearTimeout(this.#probeTimer)
    // Without a socket, later calls of forceCheck and probe do nothing.
    this.#socket = this.#timer = this.#probeTimer = undefined
  }

  /** Checks now, at most once an interval. */
  forceCheck(): void {
    // A check can count a missed pong, so without the limit a burst of calls could reach the
    // maximum before an answer had time to arrive.
    if (!this.#socket || (this.#lastForceCheckAt !== null && Date.now() - this.#lastForceCheckAt < this.#intervalMs)) return
    this.#lastForceCheckAt = Date.now()
    this.#tick()
  }

  /** Pings now, and takes the peer for dead unless it answers soon: for what must not be lost on a socket that only looks open. */
  probe(): void {
    // A probe under way serves later callers too. Starting it anew would let repeated calls put
    // off the verdict.
    if (this.#socket?.readyState !== WS_OPEN_STATE || this.#probeTimer !== undefined) return
    // Kept apart from the shared ping time, which a tick may move on before the timeout ends.
    const sentAt = this.#ping()
    this.#probeTimer = setTimeout(() => {
      this.#probeTimer = undefined
      if (!this.#hasPongSince(sentAt)) this.#declareDead('Heartbeat probe unanswered; forcing reconnect', { timeoutMs: PROBE_TIMEOUT_MS })
    }, PROBE_TIMEOUT_MS)
  }

  recordPong(): void {
    this.#lastPongTime = Date.now()
    this.#missedPongs = 0
  }

  getSnapshot(): { lastPingTime: number | null; lastPongTime: number | null; missedPongs: number } {
    return { lastPingTime: this.#lastPingTime, lastPongTime: this.#lastPongTime, missedPongs: this.#missedPongs }
  }

  #tick(): void {
    // A socket that is not open is neither pinged nor charged with a miss.
    if (this.#socket?.readyState !== WS_OPEN_STATE) return
    // The first tick after a start has no ping to judge and only sends one. With the defaults and
    // no pong, it pings at 30 s, counts one miss and pings again at 60 s, and declares the peer
    // dead at 90 s.
    if (this.#lastPingTime !== null && !this.#hasPongSince(this.#lastPingTime)) {
      const { log, getChatId, isStreaming, maxMissedPongs = DEFAULT_MAX_MISSED_PONGS } = this.#options
      const missedPongs = ++this.#missedPongs
      log.warn('Heartbeat pong missed', { chatId: getChatId(), missedPongs, wasStreaming: isStreaming() })
      if (missedPongs >= maxMissedPongs) return this.#declareDead('Heartbeat dead peer; forcing reconnect', { missedPongs })
    }
    this.#ping()
  }

  #ping(): number {
    // Noted before sending, so that the answer cannot bear an earlier time than its ping.
    this.#lastPingTime = Date.now()
    this.#socket?.send('ping')
    return this.#lastPingTime
  }

  /**
   * A pong in the same millisecond as the ping counts as its answer.
   */
  #hasPongSince(time: number): boolean {
    return this.#lastPongTime !== null && this.#lastPongTime >= time
  }

  #declareDead(message: string, attributes: object): void {
    const { log, getChatId, isStreaming, onDeadPeer } = this.#options
    log.error(message, { chatId: getChatId(), ...attributes, wasStreaming: isStreaming() })
    // Comes before the callback, which may start the watch on a new socket; stopping afterwards
    // would end that one.
    this.stop()
    onDeadPeer()
  }
}
