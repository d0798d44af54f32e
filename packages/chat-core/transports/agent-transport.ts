/*
 * Sends the user's prompt to an agent's room and feeds the frames that come back into the current
 * turn. Sending and reattaching both begin a turn, return its stream at once and do the dialling
 * in a task given to startTurn. Incoming frames pass through receive, which lets recovery look
 * first and then routes them, or, in a multi-turn stream without a turn, holds them for the next
 * reattachment. The base class owns the turn and the connection, whose cursor names the stream in
 * stop and tool frames.
 */
import {
  AGENT_WS_MESSAGE_TYPE,
  AUTH_TOKEN_EXPIRED,
  isObject,
  WSMessageType,
  type BackendChatMessage,
  type ChatChunk,
  type ChatRoomFrame,
  type UserMessageFrame
} from '../model/index.ts'
import { NOT_CONNECTED } from '../room/connection-errors.ts'
import { extractErrorCode, readableErrorText } from '../turns/error-chunks.ts'
import type { Turn } from '../turns/turn.ts'
import { convertLastMessage, createMessageRequestId } from '../turns/user-message.ts'
import { HeldFrames, isTrailingDoneAfterError } from './held-frames.ts'
import { RoomTransport, type SendOptions } from './room-transport.ts'
import type { AgentTransportOptions } from './transport-options.ts'

/** Brings an agent's answers from its room to the chat engine. */
export class PartyKitAgentTransport extends RoomTransport<AgentTransportOptions> {
  readonly #held = new HeldFrames(this.log)
  /**
   * Remembered so that a "done" trailing behind an error can be told from one that ends an answer.
   */
  #lastAppliedFrame: ChatRoomFrame | undefined
  /** The turn whose "start" chunk the engine has had. */
  #startedTurn: Turn | undefined

  constructor(options: AgentTransportOptions) {
    super('agent', options)
  }

  override getRoomId(): string | null {
    // Both parts are needed: "Qa" and "a1" give agent.Qa.a1, and without either there is no room.
    const [name, id] = [this.options.getAgentName(), this.options.getAgentId()]
    return name && id ? `agent.${name}.${id}` : null
  }

  override async sendMessages({ messages, abortSignal }: SendOptions): Promise<ReadableStream<ChatChunk>> {
    const turn = this.beginTurn({ provenance: 'sent' })
    const requestId = (this.currentMessageRequestId = createMessageRequestId())
    // Room and context are read now and not in the task, so a change of agent during the
    // preparation does not redirect this prompt.
    const roomId = this.getRoomId()
    const context = this.options.getApplicationContext?.().context ?? null
    // A new prompt makes frames held from an earlier answer worthless, and a later reattachment
    // must not replay them.
    this.#held.clear()
    this.startTurn(turn, abortSignal, async () => {
      if (!roomId) throw new Error('Agent session not available (missing agentId/agentName)')
      const payload = { messages: await convertLastMessage(messages), application_context: context, message_request_id: requestId }
      // The turn may have been stopped or replaced during either wait, so it is compared again
      // after each. Otherwise an abandoned prompt would still be sent.
      if (this.turn === turn) await this.connection.connectWebSocket(roomId)
      if (this.turn !== turn) return
      const frame: UserMessageFrame = { type: AGENT_WS_MESSAGE_TYPE.USER_MESSAGE, payload }
      // A prompt is not queued for a later open as control frames are; an unsent one fails the
      // turn.
      if (!this.connection.send(frame)) throw new Error(NOT_CONNECTED)
      turn.enter('waiting')
      this.log.info('Agent user prompt sent', this.describe())
    })
    return turn.stream
  }

  /** Attaches to the answer in flight. */
  override async reconnectToStream(): Promise<ReadableStream<ChatChunk> | null> {
    const roomId = this.getRoomId()
    if (!roomId || this.turn || this.disposed) return null
    const { connectedRoomId } = this.connection
    this.log.info(this.texts.log.reconnect, {
      ...this.describe(),
      roomId,
      connectedRoomId,
      priorMessageRequestId: this.currentMessageRequestId
    })
    const turn = this.beginTurn({ provenance: 'resumed' })
    const held = this.#held.take()
    this.startTurn(turn, undefined, async () => {
      // Held frames continue the live socket only if it is still open and serves the same room.
      // They are then replayed in order without a dial.
      if (held && this.isConnected() && this.connection.connectedRoomId === roomId) return held.forEach((frame) => this.receive(frame))
      // On an open socket connectWebSocket would return at once, and the room would never be told
      // the cursor.
      this.connection.teardownSocket()
      await this.connection.connectWebSocket(roomId)
    })
    return turn.stream
  }

  sendDeferredToolResponse(frame: object): void {
    if (this.getRoomId()) this.connection.sendControl({ ...frame, stream_id: this.connection.cursor.appliedStreamId ?? '' })
  }

  sendApprovals(frame: object): void {
    this.sendDeferredToolResponse(frame)
  }

  protected override requestUserStop(): void {
    // The prompt has not gone out yet, so there is nothing for the room to stop and the turn ends
    // locally.
    if (this.turn?.stage === 'preparing') return this.completeStream()
    this.turn?.enter('stopping')
    // Sent as a control frame, so a stop pressed while the socket is down waits for the next open.
    this.connection.sendControl({ type: AGENT_WS_MESSAGE_TYPE.STOP, stream_id: this.connection.cursor.appliedStreamId ?? '' })
  }

  protected override historyReader(): (() => Promise<BackendChatMessage[]>) | undefined {
    const { fetchAgentMessages, getAgentId } = this.options
    const agentId = getAgentId()
    return agentId && fetchAgentMessages ? () => fetchAgentMessages(agentId) : undefined
  }

  protected override receive(frame: ChatRoomFrame): void {
    // A start frame only updates the request id, and one without an id keeps the present value.
    if (frame.type === WSMessageType.START)
      return void (this.currentMessageRequestId = frame.message_request_id || this.currentMessageRequestId)
    if (this.recovery.takesFrame(frame)) return
    // Frames without numbers cannot be put in order, so they are routed directly and never held.
    if (!this.options.multiTurnStream || frame.stream_id === undefined || frame.seq === undefined) return void this.routeFrame(frame)
    // Tested before holding and routing, or the late "done" could end the next answer. Of the
    // routed frames, only those that routeFrame accepts are remembered.
    if (isTrailingDoneAfterError(this.#lastAppliedFrame, frame)) this.#lastAppliedFrame = frame
    else if (!this.turn) this.#held.hold(frame)
    else if (this.routeFrame(frame)) this.#lastAppliedFrame = frame
  }

  protected override applyDelta(turn: Turn, data: unknown): void {
    if (this.options.multiTurnStream && isObject(data) && data.type === 'start') {
      // Compares the turn object itself, so a repeated "start" within a turn is dropped while the
      // first one of the next turn passes.
      if (this.#startedTurn === turn) return
      this.#startedTurn = turn
    }
    super.applyDelta(turn, data)
  }

  protected override applyError(turn: Turn, data: unknown): void {
    this.log.error('Agent ERROR frame received', { ...this.describe(), data })
    // A refused credential ends only this connection. The agent goes on, so the owner must not give the answer up.
    const hasRunFailed = isObject(data) && typeof data.errorText === 'string' && extractErrorCode(data) !== AUTH_TOKEN_EXPIRED
    if (hasRunFailed) this.options.onErrorFrame?.(data.errorText ? readableErrorText(data.errorText) : '')
    super.applyError(turn, data)
  }

  protected override closeWebSocket(failure?: unknown): void {
    // Frames from a closed socket must not be replayed on a later one.
    this.#held.clear()
    super.closeWebSocket(failure)
  }
}
