import { ABORT_REASON_USER_TERMINATED, assertNoForbiddenKeys, isObject, WSMessageType, type ChatRoomFrame } from '../model/index.ts'
import { isConnectionAbandonedError } from '../room/connection-errors.ts'
import { RoomConnection } from '../room/room-connection.ts'
import { msSince, SILENT_LOGGER, type ChatTransportLogger, type LogAttributes } from '../room/room-log.ts'
import { StreamCursor } from '../room/stream-cursor.ts'
import { isChunk } from '../turns/chunk-kinds.ts'
import type { StreamCloseReason, StreamDiagnostics } from '../turns/stream-diagnostics.ts'
import { Turn, type TurnSettings } from '../turns/turn.ts'
import { ROOM_TEXTS } from './room-texts.ts'
import type { RoomTransportOptions } from './transport-options.ts'

export type RedialReason = keyof StreamCursor['redials']

/** What the chat room's and the agent room's transport share: one socket, one turn at a time, and the way of a frame into that turn. */
export abstract class RoomTransport<Options extends RoomTransportOptions> {
  protected readonly options: Options
  protected readonly party: 'chat' | 'agent'
  protected readonly texts: (typeof ROOM_TEXTS)['chat']
  protected readonly log: ChatTransportLogger
  protected readonly cursor = new StreamCursor()
  protected readonly connection: RoomConnection
  /** A stream is active exactly while it is set. Whatever has waited asks whether its turn is still this one. */
  protected turn: Turn | undefined
  protected currentMessageRequestId: string | null = null
  protected disposed = false
  #lastDiagnostics: StreamDiagnostics | undefined
  readonly #disposePageLifecycle: (() => void) | undefined

  constructor(party: 'chat' | 'agent', options: Options) {
    this.options = options
    this.party = party
    this.texts = ROOM_TEXTS[party]
    this.log = options.logger ?? SILENT_LOGGER
    this.connection = new RoomConnection({
      party,
      options,
      log: this.log,
      cursor: this.cursor,
      getAuthToken: () => this.currentAuthToken(),
      isStreaming: () => this.needsSocket(),
      describeStream: () => ({
        streamId: this.currentMessageRequestId,
        chunksReceived: this.#lastDiagnostics?.chunkCount ?? 0,
        lastChunkTime: this.#lastDiagnostics?.lastChunkTime ?? null
      }),
      onOpen: () => this.onOpen?.(),
      onText: (text) => this.#handleMessage(text),
      onHeartbeatDeadPeer: () => (this.turn ? this.triggerReconnect('heartbeat_dead_peer') : this.closeWebSocket()),
      onEnd: (error) => this.closeWebSocket(error)
    })
    this.#disposePageLifecycle = options.host?.subscribePageLifecycle({
      onPageHide: () => (this.connection.pageHideFiredAt = Date.now()),
      onPageShow: () => {
        this.connection.pageHideFiredAt = null
        this.onPageShown?.()
      },
      onVisible: () => this.onPageShown?.()
    })
  }

  protected abstract receive(frame: ChatRoomFrame): void
  protected abstract triggerReconnect(reason: RedialReason): void
  protected abstract requestUserStop(): void
  /** The turn has had no frame for a long time. */
  protected abstract onStuck(turn: Turn): void
  protected onOpen?(): void
  protected onPageShown?(): void

  currentAuthToken(): string {
    return this.options.getAuthToken()
  }

  isConnected(): boolean {
    return this.connection.isOpen
  }

  setKeepStreamAlive(keep: boolean): void {
    this.connection.keepStreamAliveOnDisconnect = keep
  }

  getCurrentMessageRequestId(): string | null {
    return this.currentMessageRequestId
  }

  getObservabilityContext(): LogAttributes {
    return {
      message_request_id: this.currentMessageRequestId,
      last_ws_close_code: this.connection.lastCloseCode ?? null,
      last_ws_close_reason: this.connection.lastCloseReason ?? null,
      stream_duration_ms: msSince(this.#lastDiagnostics?.streamStartTime ?? null),
      chunk_count: this.#lastDiagnostics?.chunkCount ?? 0,
      provenance: this.#lastDiagnostics?.streamProvenance ?? null
    }
  }

  /** Ends everything, for good. */
  dispose(): void {
    this.disposed = true
    this.closeWebSocket()
    this.#disposePageLifecycle?.()
  }

  protected needsSocket(): boolean {
    return this.turn !== undefined
  }

  /** What every line of the log about a turn says. */
  protected describe(): LogAttributes {
    return {
      [this.texts.log.roomKey]: this.connection.connectedRoomId,
      messageRequestId: this.currentMessageRequestId,
      clientSessionId: this.options.getClientSessionId?.(),
      awaitingReplay: this.turn?.stage === 'awaiting-replay',
      keepAlive: this.connection.keepStreamAliveOnDisconnect,
      wsReadyState: this.connection.readyState,
      missedPongs: this.connection.heartbeat.getSnapshot().missedPongs,
      documentVisibilityState: this.options.host?.getNetworkSnapshot().visibilityState
    }
  }

  protected beginTurn(settings: TurnSettings): Turn {
    if (this.turn) throw new Error('Stream already active - cannot create concurrent streams')
    if (this.disposed) throw abortError()
    const turn: Turn = new Turn(settings, {
      log: this.log,
      describe: () => this.describe(),
      onStuck: () => this.onStuck(turn),
      onCancel: () => this.turn === turn && this.releaseTurn('teardown')
    })
    this.turn = turn
    this.#lastDiagnostics = turn.diagnostics
    this.#installStreamLifecycleListeners(turn)
    return turn
  }

  /** Heeds the engine's and the owner's abort signal, and then does what a turn needs in order to get going. */
  protected startTurn(turn: Turn, engineSignal: AbortSignal | undefined, start?: () => Promise<void>): void {
    turn.setupAbortHandlers([engineSignal, this.options.getAbortSignal?.()], (reason) => {
      if (this.turn !== turn) return
      if (reason === ABORT_REASON_USER_TERMINATED || turn.stage === 'stopping') this.requestUserStop()
      else this.closeWebSocket(abortError())
    })
    if (this.turn !== turn) return
    start?.().catch((error: unknown) => {
      if (this.turn !== turn) return
      if (isConnectionAbandonedError(error)) return void this.releaseTurn('error')?.close(error)
      this.log.error(this.texts.log.sendFailed, this.describe())
      this.closeWebSocket(error)
    })
  }

  /** Lets go of the turn without ending its stream. */
  protected releaseTurn(reason: StreamCloseReason): Turn | undefined {
    const { turn } = this
    this.turn = undefined
    this.cursor.clear()
    turn?.release(reason)
    return turn
  }

  /** The normal end of a turn. The socket stays open. */
  protected completeStream(): void {
    this.releaseTurn('done')?.close()
    this.options.onStreamingComplete?.()
  }

  /** The full close: drops the socket and all that is known of the stream. A turn ends with the failure, if there is one. */
  protected closeWebSocket(failure?: unknown): void {
    this.connection.teardownSocket()
    this.connection.dropControls()
    this.releaseTurn(failure === undefined ? 'teardown' : 'error')?.close(failure)
  }

  /** Applies a frame when it is due by the cursor, and answers whether a turn took it. */
  protected routeFrame(frame: ChatRoomFrame): boolean {
    const { stream_id: streamId, seq } = frame
    if (streamId === undefined || seq === undefined) return this.applyFrame(frame)
    const verdict = this.cursor.judge(streamId, seq)
    if (verdict === 'gap') {
      this.log.error('seq gap', { expected: this.cursor.appliedSeq + 1, got: seq })
      this.triggerReconnect('gap_detected')
    }
    if (verdict !== 'due') return false
    const { turn } = this
    const isApplied = this.applyFrame(frame)
    // A frame that ends its turn must not leave a cursor for the next.
    if (isApplied && turn && turn === this.turn) this.cursor.moveTo(streamId, seq)
    return isApplied
  }

  protected applyFrame(frame: ChatRoomFrame): boolean {
    const { turn } = this
    if (!turn) {
      if (frame.type === WSMessageType.ASSISTANT_DELTA)
        this.log.warn('ASSISTANT_DELTA dropped: no active streamController', {
          ...this.describe(),
          incomingMessageRequestId: frame.message_request_id ?? null,
          chunksReceivedSoFar: this.#lastDiagnostics?.chunkCount ?? 0
        })
      return false
    }
    if (frame.type === WSMessageType.ASSISTANT_DELTA) {
      if (turn.admit(frame)) this.applyDelta(turn, frame.data)
    } else if (frame.type === WSMessageType.ERROR) {
      this.applyError(turn, frame.data)
    } else if (frame.type === WSMessageType.ASSISTANT_DONE) {
      this.log.info(this.texts.log.complete, { ...this.describe(), chunkCount: turn.diagnostics.chunkCount })
      this.completeStream()
    }
    return true
  }

  protected applyDelta(turn: Turn, data: unknown): void {
    this.#enqueueValidatedChunk(turn, data, 'ASSISTANT_DELTA')
  }

  /** The engine makes its error of the chunk; the stream itself ends normally. */
  protected applyError(turn: Turn, data: unknown): void {
    this.#enqueueValidatedChunk(turn, data, 'ERROR')
    // Or the reply that failed would count as complete.
    if (!isChunk(data)) turn.write({ type: 'error', errorText: '' })
    this.releaseTurn('error')?.close()
    this.closeWebSocket()
  }

  #enqueueValidatedChunk(turn: Turn, data: unknown, frameType: string): void {
    if (isChunk(data)) return turn.write(data)
    this.log.warn(`Dropped ${frameType} with malformed chunk data`, {
      ...this.describe(),
      chunkCount: turn.diagnostics.chunkCount,
      dataType: data === null ? 'null' : typeof data,
      ...(isObject(data) && { dataTypeField: typeof data.type, dataKeys: Object.keys(data) })
    })
  }

  #handleMessage(text: unknown): void {
    try {
      const frame = JSON.parse(text as string) as ChatRoomFrame
      assertNoForbiddenKeys(frame)
      // A peer may write null for what it has not.
      this.receive({ ...frame, stream_id: frame.stream_id ?? undefined, seq: frame.seq ?? undefined })
    } catch {
      this.log.warn(this.texts.log.parseError, { ...this.describe(), dataLength: typeof text === 'string' ? text.length : 0 })
    }
  }

  #installStreamLifecycleListeners(turn: Turn): void {
    const { host } = this.options
    const disposeStreamLifecycle = host?.subscribeStreamLifecycle({
      onVisibilityChange: () => {
        const { visibilityState, hasFocus } = host.getNetworkSnapshot()
        const { streamStartTime, lastChunkTime } = turn.diagnostics
        const times = { msSinceStreamStart: msSince(streamStartTime), msSinceLastChunk: msSince(lastChunkTime) }
        this.log.info('Tab visibility changed mid-stream', { ...this.describe(), visibilityState, hasFocus, ...times })
        if (visibilityState === 'visible') this.connection.heartbeat.forceCheck()
      },
      onOffline: () => this.log.warn('Browser went offline mid-stream', this.describe()),
      onOnline: () => this.log.info('Browser came online mid-stream', this.describe())
    })
    if (disposeStreamLifecycle) turn.atEnd(disposeStreamLifecycle)
  }
}

/** The engine knows it by its name, and shows no error for it. */
function abortError(): Error {
  return Object.assign(new Error('Aborted'), { name: 'AbortError' })
}
