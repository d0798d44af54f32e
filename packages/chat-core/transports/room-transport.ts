import type { ChatTransport } from 'ai'
import {
  ABORT_REASON_USER_TERMINATED,
  assertNoForbiddenKeys,
  trailingReply,
  transformInFlightMessages,
  transformMessages,
  WSMessageType,
  type BackendChatMessage,
  type ChatChunk,
  type ChatRoomFrame,
  type TransformedMessages,
  type UIMessage
} from '../model/index.ts'
import { isConnectionAbandonedError } from '../room/connection-errors.ts'
import { RoomConnection } from '../room/room-connection.ts'
import { msSince, SILENT_LOGGER, type ChatTransportLogger, type LogAttributes } from '../room/room-log.ts'
import { fetchRoomStatus, type StreamStatus } from '../room/room-status.ts'
import { isChunk } from '../turns/chunk-kinds.ts'
import { earlierHalfOf } from '../turns/reply-chunks.ts'
import type { StreamCloseReason, StreamDiagnostics } from '../turns/stream-diagnostics.ts'
import { Turn, type TurnSettings } from '../turns/turn.ts'
import { OwedRequests } from './owed-requests.ts'
import { Recovery } from './recovery.ts'
import { RoomSession } from './room-session.ts'
import { ROOM_TEXTS } from './room-texts.ts'
import type { HydrationSinks, RoomTransportOptions } from './transport-options.ts'

export type SendOptions = Parameters<ChatTransport<UIMessage>['sendMessages']>[0]

/** What the chat room's and the agent room's transport share: one socket, one turn at a time, and the way of a frame into that turn. */
export abstract class RoomTransport<Options extends RoomTransportOptions> implements ChatTransport<UIMessage> {
  protected readonly options: Options
  protected readonly party: 'chat' | 'agent'
  protected readonly texts: (typeof ROOM_TEXTS)['chat']
  protected readonly log: ChatTransportLogger
  protected readonly connection: RoomConnection
  protected readonly session: RoomSession
  /** Of a chat's room only: what an agent is sent goes out once. */
  protected readonly owed: OwedRequests
  protected readonly recovery: Recovery
  /** A stream is active exactly while it is set. Whatever has waited asks whether its turn is still this one. */
  protected turn: Turn | undefined
  protected currentMessageRequestId: string | null = null
  protected disposed = false
  #lastDiagnostics: StreamDiagnostics | undefined
  /** Of a stored reply that was found running, what the room will not send again. */
  #earlierHalf: UIMessage | undefined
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
      getAuthToken: () => this.currentAuthToken(),
      isStreaming: () => this.needsSocket(),
      describeStream: () => ({
        streamId: this.currentMessageRequestId,
        chunksReceived: this.#lastDiagnostics?.chunkCount ?? 0,
        lastChunkTime: this.#lastDiagnostics?.lastChunkTime ?? null
      }),
      onOpen: () => {
        this.session.startProactiveTokenRefresh()
        this.onOpen?.()
        if (this.turn && this.turn.stage !== 'stopping') this.owed.redeliverOwedRequest()
      },
      onText: (text) => this.#handleMessage(text),
      onHeartbeatDeadPeer: () => (this.turn ? this.recovery.triggerReconnect('heartbeat_dead_peer') : this.closeWebSocket()),
      onEnd: (error) => this.closeWebSocket(error)
    })
    this.session = new RoomSession(options, this.connection, this.log)
    this.owed = new OwedRequests(this.connection, this.log, (ids) => this.disposed || options.onDeferredResponseUnconfirmed?.(ids))
    this.recovery = new Recovery({
      party,
      options,
      texts: this.texts,
      log: this.log,
      connection: this.connection,
      owed: this.owed,
      getTurn: () => this.turn,
      describe: () => this.describe(),
      getRoomStatus: (roomId) => this.getWebSocketStreamStatus(roomId),
      historyReader: (roomId) => this.historyReader(roomId),
      hydrate: (...history) => void this.hydrate(...history),
      complete: () => this.completeStream(),
      fail: (error) => this.closeWebSocket(error),
      resume: () => this.disposed || options.resumeStream?.()
    })
    this.#disposePageLifecycle = options.host?.subscribePageLifecycle({
      onPageHide: () => (this.connection.pageHideFiredAt = Date.now()),
      onPageShow: () => {
        this.connection.pageHideFiredAt = null
        this.session.proactiveTokenRefresh()
      },
      onVisible: () => this.session.proactiveTokenRefresh()
    })
  }

  /** Of the chat or the agent, once it is known. */
  abstract getRoomId(): string | null | undefined
  abstract sendMessages(options: SendOptions): Promise<ReadableStream<ChatChunk>>
  abstract reconnectToStream(): Promise<ReadableStream<ChatChunk> | null>
  protected abstract receive(frame: ChatRoomFrame): void
  protected abstract requestUserStop(): void
  /** Reads the room's stored history; absent where the owner gave no way to. */
  protected abstract historyReader(roomId: string): (() => Promise<BackendChatMessage[]>) | undefined
  protected onOpen?(): void

  currentAuthToken(): string {
    return this.session.token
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

  /** Asks the room whether a reply is running. A rejection means that nobody knows. */
  async getWebSocketStreamStatus(roomId = this.getRoomId(), signal?: AbortSignal): Promise<StreamStatus> {
    if (!roomId) return 'not_streaming'
    return fetchRoomStatus({ host: this.options.getHost(), party: this.party, id: roomId }, this.currentAuthToken(), signal)
  }

  /** The same question, with no for any failure. */
  async isWebSocketStreaming(roomId = this.getRoomId()): Promise<boolean> {
    return (await this.getWebSocketStreamStatus(roomId).catch(() => undefined)) === 'streaming'
  }

  /** Puts a stored history on screen. With a stream in flight its text is left out, since the room sends it again. */
  hydrate(rows: readonly BackendChatMessage[], sinks: HydrationSinks, { streamInFlight = false } = {}): TransformedMessages {
    const history = streamInFlight ? transformInFlightMessages(rows) : transformMessages(rows)
    sinks.setMessages(history.messages, streamInFlight)
    sinks.setFeedback?.(history.feedbackByMessageId)
    this.connection.cursor.clear()
    this.connection.dropControls()
    this.#earlierHalf = streamInFlight ? earlierHalfOf(trailingReply(rows)) : undefined
    // Only a new socket is sent a stream from its start.
    if (streamInFlight && !this.turn) this.connection.teardownSocket()
    return history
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

  protected createTurn(settings: TurnSettings): Turn {
    const continued = settings.continued ?? (settings.provenance === 'resumed' ? this.#earlierHalf : undefined)
    const turn: Turn = new Turn(
      { ...settings, continued },
      {
        log: this.log,
        host: this.options.host,
        describe: () => this.describe(),
        onVisible: () => this.connection.heartbeat.forceCheck(),
        onStuck: () => this.recovery.onSilence(turn),
        onCancel: () => this.turn === turn && this.releaseTurn('teardown')
      }
    )
    return turn
  }

  /** Begins a new turn, or one that was queued. */
  protected beginTurn(next: TurnSettings | Turn): Turn {
    if (this.turn) throw new Error('Stream already active - cannot create concurrent streams')
    if (this.disposed) throw abortError()
    const turn = next instanceof Turn ? next : this.createTurn(next)
    this.#earlierHalf = undefined
    this.turn = turn
    turn.begin()
    this.#lastDiagnostics = turn.diagnostics
    this.recovery.watch(turn)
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

  /** Lets go of the turn, and of what it owes, without ending its stream. */
  protected releaseTurn(reason: StreamCloseReason): Turn | undefined {
    const { turn } = this
    this.turn = undefined
    this.recovery.abandonResync()
    this.connection.cursor.clear()
    turn?.release(reason)
    this.owed.dropRequests()
    return turn
  }

  /** The normal end of a turn. The socket stays open. */
  protected completeStream(): void {
    this.releaseTurn('done')?.close()
    this.options.onStreamingComplete?.()
  }

  /** The full close: drops the socket and all that is known of the stream. A turn ends with the failure, if there is one. */
  protected closeWebSocket(failure?: unknown): void {
    this.recovery.forgetResyncs()
    this.session.close()
    this.connection.teardownSocket()
    this.connection.dropControls()
    this.releaseTurn(failure === undefined ? 'teardown' : 'error')?.close(failure)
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

  /** Applies a frame when it is due by the cursor, and answers whether a turn took it. */
  protected routeFrame(frame: ChatRoomFrame): boolean {
    const { stream_id: streamId, seq } = frame
    if (streamId === undefined || seq === undefined) return this.#applyFrame(frame)
    const verdict = this.connection.cursor.judge(streamId, seq)
    if (verdict === 'gap') {
      this.log.error('seq gap', { expected: this.connection.cursor.appliedSeq + 1, got: seq })
      this.recovery.triggerReconnect('gap_detected')
    }
    if (verdict !== 'due') return false
    const { turn } = this
    const isApplied = this.#applyFrame(frame)
    // A frame that ends its turn must not leave a cursor for the next.
    if (isApplied && turn === this.turn) this.connection.cursor.moveTo(streamId, seq)
    return isApplied
  }

  #applyFrame(frame: ChatRoomFrame): boolean {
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
      this.owed.confirmRequests()
      this.session.confirm()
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
    turn.write(data)
  }

  /** The engine makes its error of the chunk; the stream itself ends normally. */
  protected applyError(turn: Turn, data: unknown): void {
    turn.write(data, WSMessageType.ERROR)
    // Or the reply that failed would count as complete.
    if (!isChunk(data)) turn.write({ type: 'error', errorText: '' })
    this.releaseTurn('error')?.close()
    this.closeWebSocket()
  }
}

/** The engine knows it by its name, and shows no error for it. */
function abortError(): Error {
  return Object.assign(new Error('Aborted'), { name: 'AbortError' })
}
