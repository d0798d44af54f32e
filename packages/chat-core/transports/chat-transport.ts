import {
  AUTH_TOKEN_EXPIRED,
  countQuestions,
  isObject,
  optionalString,
  WSMessageType,
  type BackendChatMessage,
  type ChatChunk,
  type ChatRoomFrame,
  type DeferredToolResponse,
  type UIMessage,
  type UserMessageFrame
} from '../model/index.ts'
import { createChatConnectionError, NOT_CONNECTED } from '../room/connection-errors.ts'
import type { LogAttributes } from '../room/room-log.ts'
import { isChunk } from '../turns/chunk-kinds.ts'
import { extractErrorCode } from '../turns/error-chunks.ts'
import type { Turn } from '../turns/turn.ts'
import { createMessageRequestId, userMessageFrame, type PagePayload } from '../turns/user-message.ts'
import { BackgroundToolCalls } from './background-tool-calls.ts'
import { NewChat } from './new-chat.ts'
import { OwedStop } from './owed-stop.ts'
import { RoomTransport, type SendOptions } from './room-transport.ts'
import type { ChatTransportOptions } from './transport-options.ts'

const USER_STOP_CONFIRM_TIMEOUT_MS = 20_000

type ChunkStream = ReadableStream<ChatChunk>

/** Carries the turns of one full chat between the chat engine and the chat's room. */
export class PartyKitChatTransport extends RoomTransport<ChatTransportOptions> {
  readonly #stop = new OwedStop({
    connection: this.connection,
    dial: () => this.#dialForStop(),
    getRoomStatus: () => this.getWebSocketStreamStatus(),
    onRunEnded: () => {
      this.#settleStop()
      if (this.turn?.stage === 'stopping') this.completeStream()
    }
  })
  readonly #backgroundCalls = new BackgroundToolCalls(this.options.onBackgroundToolCall)
  readonly #newChat = new NewChat({
    options: this.options,
    connection: this.connection,
    log: this.log,
    onCreated: (chatId) => !this.disposed && this.options.onChatCreated?.(chatId),
    onDraftUnused: () => {
      if (this.turn) return
      this.log.info('Draft chat socket closed unsent')
      this.closeWebSocket()
    }
  })
  readonly #locallyInitiatedRequestIds = new Set<string>()
  /** A message that was sent while a reply streamed. It takes over when its own reply begins, or the running one ends. */
  #queuedMidTurn: { turn: Turn; userMessage: UserMessageFrame } | undefined
  /** A turn that has begun without the engine, which gets its stream when it resumes. */
  #unclaimed: Turn | undefined
  #suspendedTurn: Turn | undefined
  #staleStreamWarningRequestId: string | undefined

  constructor(options: ChatTransportOptions) {
    super('chat', options)
  }

  override getRoomId(): string | null | undefined {
    return this.options.getChatId()
  }

  override async sendMessages({ messages, abortSignal, body }: SendOptions): Promise<ChunkStream> {
    const requestId = createMessageRequestId()
    const turn = this.beginTurn({ provenance: 'sent', expectedStreamRequestId: requestId })
    this.#suspendedTurn = this.#unclaimed = undefined
    this.owed.dropRequests()
    this.recovery.forgetResyncs()
    this.currentMessageRequestId = requestId
    this.#locallyInitiatedRequestIds.add(requestId)
    const { chat_source: source, schedule_test_run_id: testRunId } = isObject(body) ? body : {}
    const pageContext = this.#pageContext()

    this.startTurn(turn, abortSignal, async () => {
      const isOver = () => this.turn !== turn
      await this.session.require()
      if (isOver()) return
      const knownId = this.options.getChatId()
      const chatId = knownId || (await this.#newChat.create(optionalString(testRunId) ?? undefined))
      const frame = await userMessageFrame(messages, { chatId, requestId, pageContext, source })
      if (isOver()) return
      const turnSocketPreOpened = !knownId && this.connection.hasSocketFor(chatId)
      await this.connection.connectWebSocket(chatId)
      if (isOver()) return
      // A stop without a name has gone out before the question, and must not go out again after it.
      this.#settleStop(requestId)
      if (!this.connection.send(frame)) throw createChatConnectionError(NOT_CONNECTED)
      this.owed.pendingUserMessage = frame
      turn.enter('waiting')
      if (turnSocketPreOpened) this.connection.heartbeat.probe()
      turn.diagnostics.marks = {
        turnIndex: countQuestions(messages),
        socketPreOpened: turnSocketPreOpened,
        newChatPreOpenEnabled: this.options.isNewChatPreOpenEnabled?.() ?? false
      }
      this.log.info('User prompt sent', { ...this.describe(), ...turn.diagnostics.marks })
    })
    return turn.stream
  }

  /** Hands over a stream that waits for the engine, or else follows whatever the room sends. */
  override async reconnectToStream(): Promise<ChunkStream | null> {
    const unclaimed = this.#unclaimed
    this.#unclaimed = undefined
    if (unclaimed) {
      // A short reply has ended by now.
      if (unclaimed === this.turn) this.startTurn(unclaimed, undefined)
      return unclaimed.stream
    }

    const chatId = this.options.getChatId()
    if (!chatId || this.turn || this.disposed) return null
    this.#suspendedTurn = undefined
    this.log.info(this.texts.log.reconnect, this.describe())
    const turn = this.beginTurn({ provenance: 'resumed', continued: this.owed.hasAnswers ? this.#lastReply() : undefined })
    this.startTurn(turn, undefined, async () => {
      await this.session.require()
      if (this.turn === turn) await this.connection.connectWebSocket(chatId)
    })
    return turn.stream
  }

  /** Sends the user's answer to tool calls that wait. The engine is to resume afterwards. */
  sendDeferredToolResponse(response: DeferredToolResponse): void {
    const ids = { stream_id: this.connection.cursor.appliedStreamId ?? '', message_request_id: this.currentMessageRequestId ?? undefined }
    this.recovery.forgetResyncs()
    this.owed.sendAnswer({ ...response, ...ids })
  }

  /** The turn goes on until the room has ended it. Answers true for a question that the room has not heard of: that can be taken back. */
  override requestUserStop(): boolean {
    const { turn } = this
    if (!turn || turn.stage === 'stopping') return false
    this.log.info('User stop requested', this.describe())
    const isKnownToRoom = turn.stage !== 'preparing'
    turn.enter('stopping')
    this.#queuedMidTurn = undefined
    if (!isKnownToRoom) {
      this.completeStream()
      return true
    }

    this.recovery.abandonResync()
    this.owed.dropRequests()
    const userStopTimer = setTimeout(() => {
      this.log.warn('Stop not confirmed by server; ended stream locally', this.describe())
      this.closeWebSocket()
      this.options.onStreamingComplete?.()
      this.options.onStopUnconfirmed?.(true)
    }, USER_STOP_CONFIRM_TIMEOUT_MS)
    turn.atEnd(() => clearTimeout(userStopTimer))
    this.#stop.send(turn.given?.streamId)
    return false
  }

  /** Ends the chat's run, also while no reply streams. */
  cancelBackgroundWork(): void {
    if (this.turn) return void this.requestUserStop()
    if (!this.options.getChatId()) return
    this.log.info('Background work cancel requested', this.describe())
    this.#stop.send(undefined)
  }

  /** Names background calls of the history, whose late outputs are to be kept from the engine too. */
  trackBackgroundToolCalls(toolCallIds: Iterable<string>): void {
    this.#backgroundCalls.track(toolCallIds)
  }

  canSendMidTurn(): boolean {
    return this.turn !== undefined && this.turn.stage !== 'stopping' && !this.#queuedMidTurn
  }

  /** Sends a message while a reply streams, and answers its request id. */
  async sendMidTurnMessage({ message, chatSource }: { message: UIMessage; chatSource?: string }): Promise<string> {
    const chatId = this.connection.connectedRoomId ?? ''
    const requestId = createMessageRequestId()
    const frame = await userMessageFrame([message], { chatId, requestId, pageContext: this.#pageContext(), source: chatSource })
    if (!this.canSendMidTurn() || this.connection.connectedRoomId !== chatId)
      throw new Error('Mid-turn send needs an open stream and no pending follow-up')
    frame.payload.mid_turn = true
    this.#queuedMidTurn = { turn: this.createTurn({ provenance: 'sent', expectedStreamRequestId: requestId }), userMessage: frame }
    this.#locallyInitiatedRequestIds.add(requestId)
    this.connection.send(frame)
    this.log.info('Mid-turn user prompt sent', this.describe())
    return requestId
  }

  hasPromotedMidTurnStream(): boolean {
    return this.#unclaimed?.provenance === 'sent'
  }

  /** To be called at each edit of a new chat's first question. */
  prepareNewChat(): void {
    if (this.options.isNewChatPreOpenEnabled?.() && !this.disposed && !this.turn && !this.options.getChatId()) this.#newChat.prepare()
  }

  /** Drops the socket and parks the turn, whose stream stays open. */
  suspendForBackground(): void {
    this.#suspendedTurn = this.releaseTurn('teardown') ?? this.#suspendedTurn
    this.closeWebSocket()
  }

  /** Closes a parked stream, and answers whether there was one. */
  settleSuspendedStream(): boolean {
    const isSettled = this.#suspendedTurn?.close() ?? false
    if (isSettled) this.log.info('Settled stream parked at background')
    this.abandonSuspendedStream()
    return isSettled
  }

  abandonSuspendedStream(): void {
    this.#suspendedTurn = undefined
  }

  isCurrentStreamLocallyInitiated(): boolean {
    return this.#locallyInitiatedRequestIds.has(this.currentMessageRequestId ?? '')
  }

  override dispose(): void {
    this.#newChat.takeDraftId()
    this.#stop.settle()
    super.dispose()
    this.settleSuspendedStream()
  }

  protected override receive(frame: ChatRoomFrame): void {
    if (this.#takesForFollowUp(frame) || this.recovery.takesFrame(frame)) return
    if (frame.type === WSMessageType.START) return this.#noteStart(frame.message_request_id)
    if (frame.type === WSMessageType.ERROR && extractErrorCode(frame.data) === AUTH_TOKEN_EXPIRED) return this.#recoverFromAuthExpiry()
    if (frame.type === WSMessageType.ASSISTANT_DONE) this.#settleStop(frame.stream_id)
    if (this.#isOfStaleStream(frame)) return
    if (frame.type === WSMessageType.ASSISTANT_DELTA) {
      const isNewStream = frame.seq === 0 && frame.stream_id !== this.connection.cursor.appliedStreamId
      if (isNewStream && frame.stream_id) this.#maybeAdoptUnclaimedStream(frame.stream_id, frame.data)
      // The stop came too early, and the run has begun all the same.
      if (isNewStream && this.turn?.stage === 'stopping') this.#stop.send(frame.stream_id)
      if (!this.turn && this.#backgroundCalls.takeOutput(frame.data)) return
    }
    this.routeFrame(frame)
  }

  protected override applyDelta(turn: Turn, data: unknown): void {
    // The room answers one request after the other, so the run before this one is over.
    if (turn.stage !== 'stopping' && turn.expectedStreamRequestId) this.#settleStop()
    this.#backgroundCalls.noteStart(data)
    if (!this.#backgroundCalls.takeOutput(data)) super.applyDelta(turn, data)
  }

  protected override onOpen(): void {
    this.#stop.deliver()
    if (!this.turn || !this.#queuedMidTurn?.turn.isOpen) return
    this.connection.send(this.#queuedMidTurn.userMessage)
    this.log.info('Owed request sent on new socket', { requestType: 'mid_turn_user_message' })
  }

  protected override needsSocket(): boolean {
    return super.needsSocket() || this.#stop.isOwed
  }

  protected override historyReader(chatId: string): (() => Promise<BackendChatMessage[]>) | undefined {
    const { fetchChatMessages } = this.options
    return fetchChatMessages && (() => fetchChatMessages(chatId))
  }

  protected override describe(): LogAttributes {
    const { source = null, isScheduled = false } = this.options.getChatSourceInfo?.() ?? {}
    return { ...super.describe(), chatSource: source, isScheduled, organizationId: this.options.getOrganizationId?.() ?? null }
  }

  protected override completeStream(): void {
    super.completeStream()
    this.#promoteQueuedMidTurn()
  }

  protected override closeWebSocket(failure?: unknown): void {
    // After the user's stop a failure is one of the socket only: the stop goes out on the next, and the turn has its time limit.
    if (failure !== undefined && this.turn?.stage === 'stopping') return this.connection.teardownSocket()
    this.#queuedMidTurn = this.#unclaimed = undefined
    this.#locallyInitiatedRequestIds.clear()
    super.closeWebSocket(failure)
  }

  #pageContext(): PagePayload {
    const { context = null, bindings = null } = this.options.getApplicationContext?.() ?? {}
    return { application_context: context, application_bindings: bindings }
  }

  /** A question that never reached the room may stand behind it. */
  #lastReply(): UIMessage | undefined {
    return this.options.getMessages().findLast(({ role }) => role === 'assistant')
  }

  /** The run that was to be stopped has ended. */
  #settleStop(streamId?: string): void {
    if (this.#stop.settle(streamId)) this.options.onStopUnconfirmed?.(false)
  }

  #dialForStop(): void {
    const chatId = this.options.getChatId()
    if (!chatId || !this.#stop.isOwed || this.session.authRecoveryInFlight) return
    // The next check of the stop dials again.
    this.connection.connectWebSocket(chatId).catch(() => {})
  }

  #recoverFromAuthExpiry(): void {
    const { turn } = this
    const isNeeded = () => !this.disposed && (this.#stop.isOwed || (turn !== undefined && this.turn === turn))
    // A recovery never rejects.
    void this.session.recover(this.connection.connectedRoomId ?? '', isNeeded).then((isRecovered) => {
      if (isRecovered) return
      // The user has stopped the turn meanwhile, and the room has yet to hear of it.
      if (this.turn !== turn) return this.#dialForStop()
      this.log.error('Auth recovery exhausted', this.describe())
      this.closeWebSocket(new Error('Your session expired. Please refresh the page to continue.'))
    })
  }

  #noteStart(incoming: string | undefined): void {
    if (!incoming) return
    const expected = this.turn?.expectedStreamRequestId
    if (expected && incoming !== expected) return this.log.warn('Dropped stale stream start frame', { incoming, expected })
    const current = this.currentMessageRequestId
    if (current && incoming !== current) this.log.warn('Incoming start has different message_request_id', { incoming, current })
    this.currentMessageRequestId = incoming
  }

  #isOfStaleStream({ stream_id: streamId, type }: ChatRoomFrame): boolean {
    const expected = this.turn?.expectedStreamRequestId
    if (!expected || streamId === undefined || streamId === expected) return false
    if (this.#staleStreamWarningRequestId !== expected) this.log.warn('Dropped stale stream frame', { streamId, expected, type })
    this.#staleStreamWarningRequestId = expected
    return true
  }

  #maybeAdoptUnclaimedStream(streamId: string, firstChunk: ChatChunk | undefined): void {
    // A run that is to be stopped is not taken up again.
    if (this.turn || this.#queuedMidTurn || this.#unclaimed || this.#stop.isOwed || this.#locallyInitiatedRequestIds.has(streamId)) return
    if (!this.options.onUnclaimedStream?.({ streamId, firstChunk })) return
    this.log.info('Adopted unclaimed stream on idle socket', { streamId })
    this.currentMessageRequestId = streamId
    this.#unclaimed = this.beginTurn({ provenance: 'resumed', expectedStreamRequestId: streamId, continued: this.#lastReply() })
  }

  /** Lets the queued follow-up take over at its first frame, and answers whether the frame is dealt with. */
  #takesForFollowUp({ type, stream_id: streamId, message_request_id: requestId, data }: ChatRoomFrame): boolean {
    const followUp = this.#queuedMidTurn?.turn
    if (!followUp || followUp.expectedStreamRequestId !== (type === WSMessageType.START ? requestId : streamId)) return false
    if (type !== WSMessageType.ERROR) this.#promoteQueuedMidTurn()
    else if (followUp.isOpen) {
      this.log.warn('Mid-turn user prompt failed', this.describe())
      if (isChunk(data)) followUp.write(data, type)
      followUp.close()
    }
    return type === WSMessageType.ERROR
  }

  #promoteQueuedMidTurn(): void {
    if (!this.#queuedMidTurn) return
    const { turn, userMessage } = this.#queuedMidTurn
    this.#queuedMidTurn = undefined
    if (turn.isOpen) {
      if (this.turn) this.completeStream()
      this.currentMessageRequestId = userMessage.payload.message_request_id
      this.beginTurn(turn)
      turn.enter('waiting')
      this.owed.pendingUserMessage = userMessage
    }
    this.#unclaimed = turn
  }
}
