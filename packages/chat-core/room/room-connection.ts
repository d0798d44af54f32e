/*
 * Keeps one PartySocket working for the transport that owns it, and turns the socket's events into
 * calls on that owner. A dial creates the socket closed, notes a pending promise and only then
 * starts it; the open event flushes the waiting control frames and settles the promise. Errors and
 * closes are judged by the ConnectionAttempt made along with the socket, and the verdict on a
 * close is carried out as a wait for the next retry, a quiet teardown or an end reported to the
 * owner. The current socket is the shared state: open, close and message events are dropped when
 * they come from a socket that has been replaced.
 */
import PartySocket from 'partysocket'
import type { RoomTransportOptions } from '../transports/transport-options.ts'
import { ConnectionAttempt, MAX_RECONNECT_RETRIES, type CloseDecision } from './connection-attempt.ts'
import { CONNECTION_LOST, createChatConnectionError, createConnectionAbandonedError, NOT_CONNECTED } from './connection-errors.ts'
import { Heartbeat, WS_OPEN_STATE } from './heartbeat.ts'
import { msSince, type ChatTransportLogger } from './room-log.ts'
import { isLocalHost } from './room-status.ts'
import { StreamCursor } from './stream-cursor.ts'
import { EMPTY_NETWORK_SNAPSHOT } from './transport-host.ts'

const CONNECT_TIMEOUT_MS = 10_000
const MAX_ENQUEUED_TEXTS = 4
const MAX_PENDING_CONTROLS = 16

/** Drawn once a page, so that the apps which lost a room together don't all come back at once. */
const REDIAL_DELAY_MS = 1000 + Math.random() * 4000

/** The transport that a connection works for. */
interface ConnectionOwner {
  party: 'chat' | 'agent'
  options: RoomTransportOptions
  log: ChatTransportLogger
  getAuthToken(): string
  /** Whether a lost socket is worth dialling again. */
  isStreaming(): boolean
  describeStream(): { streamId: string | null; chunksReceived: number; lastChunkTime: number | null }
  /** At the first open and after each redial. */
  onOpen(): void
  onText(text: unknown): void
  onHeartbeatDeadPeer(): void
  /** The socket is gone for good. The error is for a reply that was running. */
  onEnd(error?: Error): void
}

/** The one socket of a transport: dialled, kept alive, dialled again while a reply runs, and given up. */
export class RoomConnection {
  readonly heartbeat: Heartbeat
  /**
   * Outlives the sockets. A teardown leaves it alone, so that the next dial can ask for what
   * follows the last applied frame.
   */
  readonly cursor = new StreamCursor()
  /** The room that the socket serves or last served. */
  connectedRoomId: string | null = null
  /** A lost socket is not dialled again, and the reply stays open all the same. */
  keepStreamAliveOnDisconnect = false
  pageHideFiredAt: number | null = null
  /**
   * Written for closes of the current socket only, and before the verdict is carried out, so that
   * the owner finds them in place when onEnd runs.
   */
  lastCloseCode: unknown = null
  lastCloseReason: string | null = null
  readonly #owner: ConnectionOwner
  /**
   * PartySocket retries inside the same object, so a value here may be open, dialling or waiting
   * to dial. Null means that nothing will come back by itself.
   */
  #ws: PartySocket | null = null
  /**
   * Set from the dial until the first open or a teardown. Automatic retries in between leave it
   * pending, so a caller waits through them.
   */
  #pendingDial: { connectionPromise: Promise<void>; resolve(): void; rejectPendingConnection(error: Error): void } | null = null
  #connectedAt: number | null = null
  #pendingControls: object[] = []

  constructor(owner: ConnectionOwner) {
    this.#owner = owner
    this.heartbeat = new Heartbeat({
      log: owner.log,
      getChatId: () => this.connectedRoomId ?? '',
      isStreaming: owner.isStreaming,
      onDeadPeer: owner.onHeartbeatDeadPeer,
      intervalMs: owner.options.timing?.heartbeatIntervalMs
    })
  }

  get readyState(): number | undefined {
    return this.#ws?.readyState
  }

  get isOpen(): boolean {
    return this.readyState === WS_OPEN_STATE
  }

  /** Whether a socket for this room is open, being dialled, or redialling. */
  hasSocketFor(roomId: string | null): boolean {
    return this.#ws !== null && this.connectedRoomId === roomId
  }

  /** Waits until a socket to this room is open. */
  async connectWebSocket(roomId: string): Promise<void> {
    // An open socket is reused and a pending dial is shared, so two callers for one room get one
    // socket. A socket that had opened and is now between retries has no pending dial, and is
    // replaced by a fresh one.
    if (this.connectedRoomId === roomId && this.isOpen) return
    if (this.connectedRoomId === roomId && this.#pendingDial) return this.#pendingDial.connectionPromise
    // Checked before the teardown, so that a missing token leaves the present socket untouched.
    if (!this.#owner.getAuthToken()) throw new Error('No auth token available')
    this.teardownSocket()
    this.connectedRoomId = roomId
    this.#logDial('WS connecting')
    const ws = (this.#ws = this.#createSocket(roomId))
    // A promise runs its executor at once, so the real functions have replaced these stubs before
    // they are copied into the pending dial.
    const settle = { resolve: () => {}, rejectPendingConnection: (_error: Error) => {} }
    const connectionPromise = new Promise<void>((resolve, reject) => Object.assign(settle, { resolve, rejectPendingConnection: reject }))
    this.#pendingDial = { connectionPromise, ...settle }
    // The socket was made with startClosed. Dialling last means that the current socket and the
    // pending dial are set before its first event can arrive.
    ws.reconnect()
    return connectionPromise
  }

  /** Closes the connection and dials at once, with the cursor as it stands. Answers false without a socket. */
  redial(): boolean {
    const ws = this.#ws
    ws?.reconnect()
    return ws !== null
  }

  /** Writes a frame if the socket is open, and answers whether it did. */
  send(frame: object): boolean {
    // PartySocket would queue a text sent while it is closed. Checking first keeps frames out of
    // that queue, so a false answer leaves the caller free to hold the frame or to fail.
    if (this.isOpen) this.#ws?.send(JSON.stringify(frame))
    return this.isOpen
  }

  /** Writes a frame now, or when the socket next opens. */
  sendControl(frame: object): void {
    if (this.send(frame)) return
    // With 16 frames waiting, the 17th pushes out the first, so the newest requests survive a long
    // gap.
    if (this.#pendingControls.length >= MAX_PENDING_CONTROLS) {
      this.#owner.log.warn('pendingControls overflow — dropping oldest')
      this.#pendingControls.shift()
    }
    this.#pendingControls.push(frame)
  }

  dropControls(): void {
    this.#pendingControls = []
  }

  /** Drops the socket and nothing else. */
  teardownSocket(dialError?: Error): void {
    // Must come before the fields are cleared, or callers waiting for the dial would never settle.
    // After an open there is nothing left to reject.
    this.#pendingDial?.rejectPendingConnection(dialError ?? createConnectionAbandonedError())
    this.heartbeat.stop()
    const ws = this.#ws
    // The socket reports its own close at once, and must be stale by then.
    this.#ws = this.#pendingDial = this.#connectedAt = null
    ws?.close()
  }

  #createSocket(room: string): PartySocket {
    const { party, options } = this.#owner
    const host = options.getHost()
    const ws = new PartySocket({
      host,
      party,
      room: encodeURIComponent(room),
      protocol: isLocalHost(host) ? 'ws' : 'wss',
      // A function, because PartySocket calls it for each dial: a retry then carries the current
      // token and cursor instead of those of the first dial. Before any frame is applied, last_seq
      // is -1.
      query: () => ({
        session: this.#owner.getAuthToken(),
        client_type: options.clientType,
        last_stream_id: this.cursor.appliedStreamId ?? '',
        last_seq: String(this.cursor.appliedSeq),
        client_session_id: options.getClientSessionId?.()
      }),
      startClosed: true,
      maxRetries: MAX_RECONNECT_RETRIES,
      connectionTimeout: CONNECT_TIMEOUT_MS,
      maxEnqueuedMessages: MAX_ENQUEUED_TEXTS,
      minReconnectionDelay: options.timing?.redialDelayMs ?? REDIAL_DELAY_MS
    })
    // Belongs to the PartySocket and not to a single dial, so its automatic retries share it.
    const currentAttempt = new ConnectionAttempt()
    ws.addEventListener('open', () => this.#handleOpen(ws, currentAttempt))
    ws.addEventListener('close', (event) => this.#handleClose(ws, currentAttempt, event))
    ws.addEventListener('error', () => this.#handleError(ws, currentAttempt))
    ws.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
      if (ws !== this.#ws) return
      if (data === 'pong') this.heartbeat.recordPong()
      else this.#owner.onText(data)
    })
    return ws
  }

  #handleOpen(ws: PartySocket, attempt: ConnectionAttempt): void {
    if (ws !== this.#ws) return
    attempt.markOpened()
    this.#connectedAt = Date.now()
    this.#logDial('WS connected')
    // Must be read before it is cleared below. A null start gives a null duration, and then no
    // reconnect is logged.
    const durationMs = msSince(attempt.getReconnectStartedAt())
    if (durationMs !== null) this.#owner.log.info('WS reconnect succeeded', { ...this.#describeRetry(ws), durationMs })
    attempt.clearReconnectStartedAt()
    this.heartbeat.start(ws)
    // Held frames go out before onOpen and before the dial resolves, so they reach the room ahead
    // of what the owner or a waiting caller writes next.
    for (const frame of this.#pendingControls.splice(0)) this.send(frame)
    this.#owner.onOpen()
    this.#pendingDial?.resolve()
    this.#pendingDial = null
  }

  #handleError(ws: PartySocket, attempt: ConnectionAttempt): void {
    const { log, options } = this.#owner
    const { kind } = attempt.decideError({ ps: ws, currentWs: this.#ws })
    const facts = { opened: attempt.getOpened(), outcome: kind, wasStreaming: this.#owner.isStreaming() }
    log.error('WS error', { ...this.#describeRetry(ws), ...facts, clientSessionId: options.getClientSessionId?.() })
    // Other outcomes are logged and change nothing here. A failed setup gives one and the same
    // error to the waiting dial and to the owner.
    if (kind !== 'abort-setup-failed') return
    const error = createChatConnectionError(NOT_CONNECTED)
    this.teardownSocket(error)
    this.#owner.onEnd(error)
  }

  #handleClose(ws: PartySocket, attempt: ConnectionAttempt, event: CloseEvent): void {
    const { code, reason } = event
    // A teardown clears the current socket before closing it, so its close stops here and cannot
    // halt the heartbeat of a successor or overwrite the last close code.
    if (ws !== this.#ws) return this.#owner.log.info('Ignoring close from stale socket', { code })
    const wasPreOpen = !attempt.getOpened()
    this.heartbeat.stop()
    this.lastCloseCode = code
    this.lastCloseReason = reason
    // Logged before the verdict is carried out, since a teardown clears the time of connecting and
    // the age would come out as null.
    this.#logWsClose(event, wasPreOpen)
    const decision = attempt.decideClose({
      event,
      wasPreOpen,
      ps: ws,
      currentWs: this.#ws,
      streamControllerActive: this.#owner.isStreaming(),
      keepStreamAlive: this.keepStreamAliveOnDisconnect,
      retryCount: ws.retryCount
    })
    this.#carryOut(decision, ws, event)
  }

  #carryOut(decision: CloseDecision, ws: PartySocket, { code, reason }: CloseEvent): void {
    const { log } = this.#owner
    const close = { ...this.#describeRetry(ws), closeCode: code, closeReason: reason || null }
    const end = (message?: string) => {
      // The teardown comes first, so the owner hears of the end when no socket is left. A dial
      // still pending is rejected as abandoned, whatever message the owner gets.
      this.teardownSocket(createConnectionAbandonedError())
      this.#owner.onEnd(message === undefined ? undefined : createChatConnectionError(message))
    }
    switch (decision.kind) {
      case 'stale':
        return
      case 'resync-fallback':
        return end(CONNECTION_LOST)
      case 'keep-alive':
        log.info('Stream kept alive for deferred tool continuation', { chatId: this.connectedRoomId })
        // The owner is not told through onEnd, which is what leaves the reply open.
        return this.teardownSocket()
      case 'reconnect-scheduled': {
        const { phase, bucket, attemptStartedAt } = decision
        // Nothing is torn down, because PartySocket dials again by itself and the open that
        // follows needs the same socket and pending dial.
        return log.info('WS reconnect scheduled', { ...close, phase, bucket, elapsedMs: msSince(attemptStartedAt) })
      }
      case 'abort-retries-exhausted':
        log.warn('WS reconnect failed', { ...close, reason: decision.reason, durationMs: decision.durationMs })
        return end(decision.wasPreOpen ? NOT_CONNECTED : CONNECTION_LOST)
      case 'teardown-silent':
        return end()
    }
  }

  #logDial(event: string): void {
    const { log, party } = this.#owner
    if (party === 'agent') log.info(`Agent ${event}`, { roomId: this.connectedRoomId })
    else log.info(event, { chatId: this.connectedRoomId })
  }

  #describeRetry(ws: PartySocket): object {
    const { appliedStreamId, appliedSeq } = this.cursor
    return {
      chatId: this.connectedRoomId ?? '',
      attempts: ws.retryCount,
      streamId: this.#owner.describeStream().streamId,
      appliedStreamId,
      appliedSeq
    }
  }

  #logWsClose({ code, reason, wasClean }: CloseEvent, wasPreOpen: boolean): void {
    const { log, options } = this.#owner
    const { lastChunkTime, ...stream } = this.#owner.describeStream()
    const { lastPongTime, missedPongs } = this.heartbeat.getSnapshot()
    // Three facts are taken out to be logged under longer names, and the rest go in as they are.
    // Without a host they are all null.
    const { visibilityState, hasFocus, online, ...network } = options.host?.getNetworkSnapshot() ?? EMPTY_NETWORK_SNAPSHOT
    log.info('WS close', {
      chatId: this.connectedRoomId ?? '',
      code,
      reason,
      wasClean,
      wasPreOpen,
      wasStreaming: this.#owner.isStreaming(),
      keepAlive: this.keepStreamAliveOnDisconnect,
      ...stream,
      clientSessionId: options.getClientSessionId?.(),
      connectionAgeMs: msSince(this.#connectedAt),
      msSinceLastInboundByte: msSince(lastChunkTime),
      msSinceLastSuccessfulPong: msSince(lastPongTime),
      missedPongs,
      pageHideFiredBeforeCloseMs: msSince(this.pageHideFiredAt),
      documentVisibilityState: visibilityState,
      documentHasFocus: hasFocus,
      navigatorOnLine: online,
      ...network
    })
  }
}
