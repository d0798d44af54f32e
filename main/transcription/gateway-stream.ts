import { EventEmitter } from 'node:events'
import { WebSocket } from 'ws'
import {
  CLOSE_CODE_SESSION_EXPIRED,
  CLOSE_CODE_SESSION_INVALID,
  decodeServerMessage,
  FINALIZE_TIMEOUT_MS,
  type FinalizedFrame,
  type FinalizeFrame,
  type ReadyFrame,
  type SegmentFrame,
  type ServerFrame,
  type StatusFrame
} from '#packages/transcription-protocol/index.ts'
import { logger } from '../core/log/logger.ts'
import { buildGatewayUrl } from './gateway-address.ts'
import { failureFor, GatewayFailure } from './gateway-failure.ts'
import { buildStartFrame, type StreamDescription } from './start-frame.ts'

const log = logger.child({ service: 'GatewayStream' })

const DEFAULT_OPEN_TIMEOUT_MS = 10_000
/** About 16 s of two-channel audio. */
const DEFAULT_MAX_BUFFERED_BYTES = 1024 * 1024
const PING_INTERVAL_MS = 2000
/** A gateway that answers none of so many pings is gone, though its connection still stands. */
const MAX_UNANSWERED_PINGS = 10

export interface GatewayStreamOptions extends StreamDescription {
  gatewayUrl: string
  sealedSession: string
  /** The longest wait for the socket to open, and again for `ready`. */
  openTimeoutMs?: number
  finalizeTimeoutMs?: number
  /** How much audio may wait in the socket before the connection counts as stalled. */
  maxBufferedBytes?: number
}

export const GATEWAY_STREAM_EVENTS = {
  READY: 'gateway:ready',
  SEGMENT: 'gateway:segment',
  STATUS: 'gateway:status',
  AUDIO_TAKEN: 'gateway:audio-taken',
  FAILURE: 'gateway:failure',
  FINALIZED: 'gateway:finalized',
  CLOSED: 'gateway:closed'
} as const

export interface GatewayStreamEvents {
  [GATEWAY_STREAM_EVENTS.READY]: [frame: ReadyFrame]
  [GATEWAY_STREAM_EVENTS.SEGMENT]: [frame: SegmentFrame]
  [GATEWAY_STREAM_EVENTS.STATUS]: [frame: StatusFrame]
  /** So many more pieces of audio have been read. */
  [GATEWAY_STREAM_EVENTS.AUDIO_TAKEN]: [count: number]
  /** The first failure of the stream; what follows from it is not told again. */
  [GATEWAY_STREAM_EVENTS.FAILURE]: [failure: GatewayFailure]
  [GATEWAY_STREAM_EVENTS.FINALIZED]: [frame: FinalizedFrame]
  /** The socket is closed, and not by the stream's owner. */
  [GATEWAY_STREAM_EVENTS.CLOSED]: [{ code: number; reason: string }]
}

/** What the owner can be waiting for; there is never more than one such wait. */
type Milestone = 'open' | 'ready' | 'finalized'

/**
 * One connection to the transcription gateway, for one stretch of a recording. It never connects again by itself: after a
 * failure its owner closes it and opens another.
 */
export class GatewayStream extends EventEmitter<GatewayStreamEvents> {
  readonly #options: GatewayStreamOptions
  #socket: WebSocket | undefined
  #awaited: { milestone: Milestone; timer: NodeJS.Timeout; settle: (failure?: GatewayFailure) => void } | undefined
  #ready: ReadyFrame | undefined
  #isStalled = false
  #finalized: Promise<void> | undefined
  #failure: GatewayFailure | undefined
  #lastHandoffMs: number | undefined
  #pings: NodeJS.Timeout | undefined
  #unansweredPings = 0
  /** How many pieces of audio were sent, and how many of them the gateway has read. */
  #sentCount = 0
  #takenCount = 0
  /** How many the last ping named. The next waits for its answer, since a gateway cuts off whoever floods it with pings. */
  #pingedCount = 0

  constructor(options: GatewayStreamOptions) {
    super()
    this.#options = options
  }

  get streamId(): string {
    return this.#options.streamId
  }

  get channels(): StreamDescription['channels'] {
    return this.#options.channels
  }

  /** Whether audio is taken. */
  get isReady(): boolean {
    return this.#ready !== undefined && this.#socket?.readyState === WebSocket.OPEN
  }

  /** How many tracks the gateway has agreed to. */
  get negotiatedTrackCount(): ReadyFrame['track_count'] | undefined {
    return this.#ready?.track_count
  }

  get failure(): GatewayFailure | undefined {
    return this.#failure
  }

  /** Up to where on the recording's timeline the gateway has handed the audio on, as far as it said so. */
  get unacknowledgedHandoffMs(): number | undefined {
    return this.#lastHandoffMs
  }

  /** Resolves once the gateway takes audio. */
  async connect(): Promise<void> {
    const limitMs = this.#options.openTimeoutMs ?? DEFAULT_OPEN_TIMEOUT_MS
    // Compressing speech would cost much and save little.
    const socket = new WebSocket(buildGatewayUrl(this.#options), { perMessageDeflate: false })
    this.#socket = socket
    this.#attachHandlers(socket)
    await this.#reach('open', limitMs, () =>
      this.#settle('open', failureFor('connect_timeout', `Gateway handshake timed out after ${limitMs}ms`))
    )
    this.#sendStart(socket)
    // The first frames can come in one piece with the answer that opens the socket.
    if (!this.#ready && !this.#failure) await this.#waitForReady(limitMs)
    // A failure or the end of the connection can come in one piece with `ready`; it has been noticed by now.
    if (this.#failure) throw this.#failure
    if (!this.isReady) throw failureFor('socket_closed', 'Gateway closed the socket right after ready')
  }

  /** Hands a piece of audio to the socket; false when it was dropped. */
  sendAudio(chunk: Buffer): boolean {
    const socket = this.#socket
    if (!socket || !this.isReady || this.#isStalled || this.#finalized) return false
    const limit = this.#options.maxBufferedBytes ?? DEFAULT_MAX_BUFFERED_BYTES
    if (socket.bufferedAmount > limit) {
      this.#isStalled = true
      const message = `Gateway socket buffered ${socket.bufferedAmount} bytes without draining (>${limit})`
      this.#reportFailure(failureFor('backpressure_stalled', message))
      return false
    }
    socket.send(chunk)
    this.#sentCount++
    if (this.#pingedCount === this.#takenCount) this.#ping(socket)
    return true
  }

  /** Ends the audio and waits for the last segments. A stream that is not open has none to wait for. */
  async finalize(): Promise<void> {
    if (this.isReady) this.#finalized ??= this.#finalize()
    await this.#finalized
  }

  /** Ends the stream at once. A wait of its owner fails, and no event follows. */
  close(): void {
    const socket = this.#socket
    if (!socket) return
    this.#socket = undefined
    clearInterval(this.#pings)
    socket.removeAllListeners()
    // A socket that is given up while it connects reports that as an error, which ends the process if nobody listens.
    socket.on('error', () => {})
    if (socket.readyState === WebSocket.CONNECTING) socket.terminate()
    else socket.close()
    const failure = failureFor('closed_locally', 'Gateway stream was closed locally before it was ready')
    this.#failure ??= failure
    this.#settle('open', failure)
    this.#settle('ready', failure)
    this.#settle('finalized', incomplete('Gateway stream was closed locally before finalized'))
  }

  #sendStart(socket: WebSocket): void {
    socket.send(JSON.stringify(buildStartFrame(this.#options)))
  }

  #waitForReady(limitMs: number): Promise<void> {
    return this.#reach('ready', limitMs, () =>
      this.#reportFailure(failureFor('connect_timeout', `Gateway did not send ready within ${limitMs}ms`))
    )
  }

  #attachHandlers(socket: WebSocket): void {
    socket.on('open', () => {
      this.#watchForPongs(socket)
      this.#settle('open')
    })
    socket.on('message', (data: Buffer, isBinary) => {
      if (!isBinary) this.#handleText(data.toString())
    })
    socket.on('error', (error) => {
      log.error('Gateway socket error: %s', error.message)
      this.#reportFailure(failureFor('connect_failed', error.message))
    })
    socket.on('close', (code, data) => {
      clearInterval(this.#pings)
      const reason = data.toString()
      log.info('Gateway socket closed: %d %s', code, reason)
      this.emit(GATEWAY_STREAM_EVENTS.CLOSED, { code, reason })
      const isFinalizing = this.#awaited?.milestone === 'finalized'
      const failure = isFinalizing
        ? incomplete(`Gateway closed (code ${code}) after finalize but before finalized`)
        : failureForCloseCode(code)
      this.#reportFailure(failure)
      this.#settle('finalized', failure)
    })
  }

  /** Pings are counted, not timed: a computer that wakes from sleep has not been waiting for its gateway. */
  #watchForPongs(socket: WebSocket): void {
    socket.on('pong', (data) => {
      this.#unansweredPings = 0
      const takenCount = Number(data.toString())
      const more = takenCount - this.#takenCount
      // A pong that nobody asked for says nothing of the audio.
      if (!(more > 0)) return
      this.#takenCount = takenCount
      if (this.#sentCount > takenCount) this.#ping(socket)
      this.emit(GATEWAY_STREAM_EVENTS.AUDIO_TAKEN, more)
    })
    this.#pings = setInterval(() => {
      if (this.#unansweredPings < MAX_UNANSWERED_PINGS) {
        this.#unansweredPings++
        return this.#ping(socket)
      }
      this.#reportFailure(failureFor('socket_closed', 'Gateway answers no ping'))
      socket.terminate()
    }, PING_INTERVAL_MS)
  }

  /** What comes before a ping is read before that is answered. A socket that is closing takes none. */
  #ping(socket: WebSocket): void {
    if (socket.readyState !== WebSocket.OPEN) return
    this.#pingedCount = this.#sentCount
    socket.ping(String(this.#sentCount))
  }

  #handleText(text: string): void {
    const message = decodeServerMessage(text)
    if (message.ok) return this.#handleFrame(message.frame)
    log.warn('Gateway frame failed to decode: %s (%s)', message.code, message.detail)
    this.#reportFailure(failureFor('decode_failed', `Undecodable gateway frame: ${message.code}`))
  }

  #handleFrame(frame: ServerFrame): void {
    switch (frame.type) {
      case 'ready':
        this.#ready = frame
        this.#observeHandoff(frame)
        this.emit(GATEWAY_STREAM_EVENTS.READY, frame)
        return this.#settle('ready')
      case 'segment':
        this.#observeHandoff(frame)
        // After an outage the gateway may have many minutes to catch up on. As long as sentences come, more may follow.
        if (this.#awaited?.milestone === 'finalized') this.#awaited.timer.refresh()
        return void this.emit(GATEWAY_STREAM_EVENTS.SEGMENT, frame)
      case 'status':
        this.#observeHandoff(frame)
        return void this.emit(GATEWAY_STREAM_EVENTS.STATUS, frame)
      case 'error':
        return this.#reportFailure(new GatewayFailure(frame.code, `Gateway error: ${frame.code}`, frame.retryable))
      case 'finalized':
        this.emit(GATEWAY_STREAM_EVENTS.FINALIZED, frame)
        return this.#settle('finalized')
    }
  }

  #observeHandoff({ unacknowledged_handoff_ms: handoffMs }: ReadyFrame | SegmentFrame | StatusFrame): void {
    if (handoffMs !== null) this.#lastHandoffMs = Math.max(handoffMs, this.#lastHandoffMs ?? 0)
  }

  async #finalize(): Promise<void> {
    const limitMs = this.#options.finalizeTimeoutMs ?? FINALIZE_TIMEOUT_MS
    const frame: FinalizeFrame = { type: 'finalize', stream_id: this.streamId }
    this.#socket?.send(JSON.stringify(frame))
    await this.#reach('finalized', limitMs, () => {
      const failure = failureFor('finalize_timeout', `Gateway did not finalize within ${limitMs}ms`)
      this.#reportFailure(failure)
      this.#settle('finalized', failure)
    })
  }

  #reach(milestone: Milestone, limitMs: number, onTimeUp: () => void): Promise<void> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(onTimeUp, limitMs)
      const settle = (failure?: GatewayFailure) => {
        clearTimeout(timer)
        if (failure) reject(failure)
        else resolve()
      }
      this.#awaited = { milestone, timer, settle }
    })
  }

  /** Ends the wait for this milestone, if that is what the owner waits for. */
  #settle(milestone: Milestone, failure?: GatewayFailure): void {
    if (this.#awaited?.milestone !== milestone) return
    const { settle } = this.#awaited
    this.#awaited = undefined
    settle(failure)
  }

  /** Any failure ends the wait for an open stream; the last segments may still come after one. */
  #reportFailure(failure: GatewayFailure): void {
    const isFirst = !this.#failure
    this.#failure ??= failure
    if (isFirst) this.emit(GATEWAY_STREAM_EVENTS.FAILURE, failure)
    this.#settle('open', failure)
    this.#settle('ready', failure)
  }
}

function failureForCloseCode(code: number): GatewayFailure {
  if (code === CLOSE_CODE_SESSION_EXPIRED) return failureFor('session_expired', 'Gateway rejected the session as expired')
  if (code === CLOSE_CODE_SESSION_INVALID) return failureFor('session_invalid', 'Gateway rejected the session as invalid')
  return failureFor('socket_closed', `Gateway closed the socket (code ${code})`)
}

function incomplete(message: string): GatewayFailure {
  return failureFor('finalize_incomplete', message)
}
