import {
  isRequestContent,
  isUnanswered,
  listOf,
  type BackendChatMessage,
  type DeferredToolResponse,
  type StopFrame,
  type UserMessageFrame
} from '../model/index.ts'
import type { RoomConnection } from '../room/room-connection.ts'
import type { ChatTransportLogger } from '../room/room-log.ts'

interface Owed<Frame> {
  frame: Frame
  isWritten: boolean
}

/**
 * What the user has said and the room may not have heard. A request goes out unchanged on each new socket until its answer begins; the
 * room knows a repeat when it sees one.
 */
export class OwedRequests {
  readonly #connection: RoomConnection
  readonly #log: ChatTransportLogger
  #pendingUserMessage: UserMessageFrame | undefined
  #pendingDeferredToolResponses: Owed<DeferredToolResponse>[] = []
  /** It outlives its turn and every close: a run that was not stopped may still change customer data. */
  #stop: Owed<StopFrame> | undefined

  constructor(connection: RoomConnection, log: ChatTransportLogger) {
    this.#connection = connection
    this.#log = log
  }

  get hasRequest(): boolean {
    return this.#pendingUserMessage !== undefined || this.hasAnswers
  }

  get hasAnswers(): boolean {
    return this.#pendingDeferredToolResponses.length > 0
  }

  get hasStop(): boolean {
    return this.#stop?.isWritten === false
  }

  oweUserMessage(frame: UserMessageFrame): void {
    this.#pendingUserMessage = frame
    if (!this.hasStop) this.#stop = undefined
  }

  sendAnswer(frame: DeferredToolResponse): void {
    if (!this.hasStop) this.#stop = undefined
    this.#pendingDeferredToolResponses.push({ frame, isWritten: this.#connection.send(frame) })
  }

  sendStop(frame: StopFrame): void {
    this.#stop = { frame, isWritten: this.#connection.send(frame) }
  }

  /** The room has refused the credential, and with it a stop that has just gone out. */
  oweStopAgain(): void {
    if (this.#stop) this.#stop.isWritten = false
  }

  /** The room has ended a stream, so a stop that went out has done its work. */
  confirmStop(): void {
    if (!this.hasStop) this.#stop = undefined
  }

  deliverStop(): void {
    if (this.#stop && this.hasStop) this.sendStop(this.#stop.frame)
  }

  redeliverOwedRequest(): void {
    const resend = (frame: { type: string }) => {
      this.#log.info('Owed request sent on new socket', { requestType: frame.type })
      return this.#connection.send(frame)
    }
    if (this.#pendingUserMessage) resend(this.#pendingUserMessage)
    for (const answer of this.#pendingDeferredToolResponses) answer.isWritten = resend(answer.frame)
  }

  /** A chunk of the reply has come, so what was written has arrived. */
  confirmRequests(): void {
    this.#pendingUserMessage = undefined
    this.#pendingDeferredToolResponses = this.#pendingDeferredToolResponses.filter(({ isWritten }) => !isWritten)
  }

  forgetUserMessage(): void {
    this.#pendingUserMessage = undefined
  }

  /** Forgets the answers that stand in the history. */
  confirmByHistory(rows: BackendChatMessage[]): void {
    const requests = rows.flatMap(({ content }) => listOf(content).filter(isRequestContent))
    const answeredIds = new Set(requests.filter((request) => !isUnanswered(request)).map(({ tool_id }) => tool_id))
    this.#pendingDeferredToolResponses = this.#pendingDeferredToolResponses.filter(
      ({ frame }) => !Object.keys(frame.data).every((id) => answeredIds.has(id))
    )
  }

  /** Gives up all requests, and names the tool calls whose answers were among them. */
  dropRequests(): string[] {
    this.#pendingUserMessage = undefined
    return this.#pendingDeferredToolResponses.splice(0).flatMap(({ frame }) => Object.keys(frame.data))
  }
}
