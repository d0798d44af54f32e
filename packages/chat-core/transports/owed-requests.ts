import {
  isRequestContent,
  isUnanswered,
  listOf,
  type BackendChatMessage,
  type DeferredToolResponse,
  type UserMessageFrame
} from '../model/index.ts'
import type { RoomConnection } from '../room/room-connection.ts'
import type { ChatTransportLogger } from '../room/room-log.ts'

/**
 * What the user has asked or decided and the room may not have heard. It goes out unchanged on each new socket until its answer begins; the
 * room knows a repeat when it sees one.
 */
export class OwedRequests {
  pendingUserMessage: UserMessageFrame | undefined
  readonly #connection: RoomConnection
  readonly #log: ChatTransportLogger
  readonly #onAnswersDropped: (toolCallIds: string[]) => void
  #pendingDeferredToolResponses: { frame: DeferredToolResponse; isWritten: boolean }[] = []

  constructor(connection: RoomConnection, log: ChatTransportLogger, onAnswersDropped: (toolCallIds: string[]) => void) {
    this.#connection = connection
    this.#log = log
    this.#onAnswersDropped = onAnswersDropped
  }

  get hasRequest(): boolean {
    return this.pendingUserMessage !== undefined || this.hasAnswers
  }

  get hasAnswers(): boolean {
    return this.#pendingDeferredToolResponses.length > 0
  }

  sendAnswer(frame: DeferredToolResponse): void {
    this.#pendingDeferredToolResponses.push({ frame, isWritten: this.#connection.send(frame) })
    this.#connection.heartbeat.probe()
  }

  redeliverOwedRequest(): void {
    const resend = (frame: { type: string }) => {
      this.#log.info('Owed request sent on new socket', { requestType: frame.type })
      return this.#connection.send(frame)
    }
    if (this.pendingUserMessage) resend(this.pendingUserMessage)
    for (const answer of this.#pendingDeferredToolResponses) answer.isWritten = resend(answer.frame)
  }

  /** A chunk of the reply has come, so what was written has arrived. */
  confirmRequests(): void {
    this.pendingUserMessage = undefined
    this.#pendingDeferredToolResponses = this.#pendingDeferredToolResponses.filter(({ isWritten }) => !isWritten)
  }

  /** Forgets the answers that stand in the history. */
  confirmByHistory(rows: BackendChatMessage[]): void {
    const requests = rows.flatMap(({ content }) => listOf(content).filter(isRequestContent))
    const answeredIds = new Set(requests.filter((request) => !isUnanswered(request)).map(({ tool_id }) => tool_id))
    this.#pendingDeferredToolResponses = this.#pendingDeferredToolResponses.filter(
      ({ frame }) => !Object.keys(frame.data).every((id) => answeredIds.has(id))
    )
  }

  dropRequests(): void {
    this.pendingUserMessage = undefined
    const toolCallIds = this.#pendingDeferredToolResponses.splice(0).flatMap(({ frame }) => Object.keys(frame.data))
    if (toolCallIds.length > 0) this.#onAnswersDropped(toolCallIds)
  }
}
