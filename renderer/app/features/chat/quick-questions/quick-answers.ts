import {
  Chat,
  countQuestions,
  PartyKitAgentTransport,
  transformMessages,
  type BackendChatMessage,
  type HydrationSinks,
  type UIMessage
} from '#packages/chat-core/index.ts'
import { translate } from '#packages/i18n/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isRunning } from '../../chat-state/chat-instances.ts'
import { trackResponseCompleted } from '../chat-events.ts'
import { LOAD_FAILURE } from '../instance/load-states.tsx'
import { askRoom, getAuthToken, roomAccess, withChatHydrationTimeout, type RoomStatus } from '../instance/room-access.ts'
import { extractPlainText } from '../message-text/message-text.ts'
import { fetchFastMeetingQAChatHistory, hasPendingFastMeetingQAChatQuestion, toFastMeetingQAChatError } from './quick-history.ts'
import type { QuickState } from './quick-state.ts'

const AGENT_NAME = 'MeetingQaAgent'
const FAST_MEETING_QA_HISTORY_POLL_MS = 1500
const ANSWER_TIMEOUT_MS = 120_000
/** A room that keeps failing is left alone, and the answer is followed in the history. */
const MAX_ATTACHES = 3

/** The wait for one answer. */
interface Turn {
  /** Until its outcome has been reported; only of a question that was asked here. */
  startedAt?: number
  attaches: number
  hasTimedOut?: boolean
  /** The user has dismissed a failure to read the history. It is still tried. */
  failsQuietly?: boolean
  serverErrorText?: string
}

/** Brings the answers of quick questions on screen: from the room as they stream, and from the history whenever that is first. */
export class QuickAnswers {
  readonly engine: Chat
  readonly #state: QuickState
  readonly #onHistory: (messages: UIMessage[]) => void
  readonly #transport: PartyKitAgentTransport
  readonly #sinks: HydrationSinks = {
    // The transport, too, brings histories here, in the middle of an answer.
    setMessages: (messages, streamInFlight) => {
      if (!this.#isBehindScreen(messages, streamInFlight)) this.engine.messages = messages
    }
  }
  #rows: BackendChatMessage[] = []
  #turn: Turn | null = null
  /** The question that was given up on, by its count, so that finding it in the history starts no new wait. */
  #givenUp = 0
  #run = 0
  #poll: ReturnType<typeof setTimeout> | undefined
  #timeout: ReturnType<typeof setTimeout> | undefined

  constructor(state: QuickState, onHistory: (messages: UIMessage[]) => void) {
    this.#state = state
    this.#onHistory = onHistory
    this.#transport = new PartyKitAgentTransport({
      ...roomAccess(),
      clientType: 'agent_ui',
      multiTurnStream: true,
      getAgentId: () => state.getState().sessionId,
      getAgentName: () => AGENT_NAME,
      getMessages: () => this.engine.messages,
      fetchAgentMessages: (sessionId) => withChatHydrationTimeout(fetchFastMeetingQAChatHistory(sessionId)),
      hydrationSinks: this.#sinks,
      onErrorFrame: (text) => {
        if (this.#turn) this.#turn.serverErrorText = text
      }
    })
    this.engine = new Chat({ transport: this.#transport, onFinish: (end) => this.#resolveFastMeetingQaFinish(end) })
  }

  get isTurnPending(): boolean {
    return this.#turn !== null
  }

  get lastQuestion(): string {
    return extractPlainText(this.engine.messages.findLast(({ role }) => role === 'user')).trim()
  }

  /** Shows a question that is about to be posted. */
  begin(question: string): void {
    this.#stopReading()
    this.engine.messages = [...this.engine.messages, { id: crypto.randomUUID(), role: 'user', parts: [{ type: 'text', text: question }] }]
    this.#await({ startedAt: performance.now(), attaches: 0 })
  }

  /** The backend has taken the question. */
  follow(): void {
    if (!this.#turn) return
    if (!getAuthToken()) return this.readHistory()
    this.#attachFastMeetingQaStream(this.#turn)
    this.#pollLater()
  }

  /** The backend has not taken the question. */
  withdraw(): void {
    this.#finish(false)
    if (this.engine.lastMessage?.role === 'user') this.engine.messages = this.engine.messages.slice(0, -1)
  }

  /** Reads the history again, and takes up a wait that had timed out. */
  retry(): void {
    if (this.#turn) this.#await(Object.assign(this.#turn, { attaches: 0 }))
    this.readHistory()
  }

  /** The user no longer waits for an answer that is late, or for a history that could not be read. */
  dismiss(): void {
    if (this.#state.getState().timedOut) {
      this.#givenUp = this.#questionCount
      this.#finish(false)
    } else if (this.#turn) {
      this.#turn.failsQuietly = true
      this.readHistory()
    }
  }

  readHistory(): void {
    this.#stopReading()
    detach(this.#read(this.#run), 'read the quick questions')
  }

  dispose(): void {
    this.#stopReading()
    clearTimeout(this.#timeout)
    this.#turn = null
    this.#transport.dispose()
  }

  async #read(run: number): Promise<void> {
    const { sessionId } = this.#state.getState()
    const known = this.#rows
    try {
      const room = await askRoom(() => this.#transport.getWebSocketStreamStatus())
      const rows = await withChatHydrationTimeout(fetchFastMeetingQAChatHistory(sessionId, { allowMissingSession: true, known }))
      if (run !== this.#run) return
      this.#rows = rows
      const { messages } = transformMessages(rows)
      this.#onHistory(messages)
      if (this.engine.status !== 'streaming' && !this.#isBehindScreen(messages, room === 'streaming')) {
        if (this.#turn) this.#advance(this.#turn, rows, room, known)
        else this.#open(rows, room)
      }
      this.#state.setState({ isLoading: false, loadError: null, ...(rows.length > 0 && { hasConversation: true }) })
      if (run === this.#run && this.#turn) this.#pollLater()
    } catch (error) {
      if (run !== this.#run || this.engine.status === 'streaming') return
      if (this.#turn?.failsQuietly) return this.#pollLater()
      this.#report(false)
      this.#state.setState({ isLoading: false, loadError: toFastMeetingQAChatError(error, LOAD_FAILURE) })
    }
  }

  get #questionCount(): number {
    return countQuestions(this.engine.messages)
  }

  /** Whether a history lacks something that was asked or answered here. It may lag, and must take nothing from the screen. */
  #isBehindScreen(messages: UIMessage[], streamInFlight: boolean): boolean {
    const missing = this.#questionCount - countQuestions(messages)
    if (missing !== 0 || streamInFlight) return missing > 0
    return answerLength(messages) < answerLength(this.engine.messages)
  }

  /** No answer is awaited, but the history may show that one should be. */
  #open(rows: BackendChatMessage[], room: RoomStatus): void {
    const turn = { attaches: 0 }
    const isGivenUp = countQuestions(rows) === this.#givenUp
    this.#show(rows, room === 'streaming' && !isGivenUp)
    if (isGivenUp || (room !== 'streaming' && !hasPendingFastMeetingQAChatQuestion(rows))) return
    const askedAt = Date.parse(String(rows.findLast(({ role }) => role === 'user')?.created_at))
    this.#await(turn)
    if (room === 'streaming') this.#attachFastMeetingQaStream(turn)
    else if (!(Date.now() - askedAt < ANSWER_TIMEOUT_MS)) this.#giveUp()
  }

  #advance(turn: Turn, rows: BackendChatMessage[], room: RoomStatus, rowsBefore: BackendChatMessage[]): void {
    // An answer stands in the history while it is being written. Without word from the room it is whole when it has stopped growing.
    const isWhole = room === 'unknown' ? JSON.stringify(rows.at(-1)) === JSON.stringify(rowsBefore.at(-1)) : room === 'not_streaming'
    if (isWhole && !hasPendingFastMeetingQAChatQuestion(rows)) {
      this.#show(rows, false)
      return this.#finish(true, rows.length)
    }
    if (isRunning(this.engine.status)) return
    const shallAttach = room === 'streaming' && turn.attaches < MAX_ATTACHES
    this.#show(rows, shallAttach)
    if (shallAttach) this.#attachFastMeetingQaStream(turn)
  }

  #show(rows: BackendChatMessage[], streamInFlight: boolean): void {
    this.#transport.hydrate(rows, this.#sinks, { streamInFlight })
  }

  #attachFastMeetingQaStream(turn: Turn): void {
    turn.attaches++
    detach(this.engine.resumeStream(), 'follow a quick answer')
  }

  /** Also while attached: a short answer can have ended before the socket opened, and then no frame ever comes. */
  #pollLater(): void {
    this.#poll = setTimeout(() => this.engine.status !== 'streaming' && this.readHistory(), FAST_MEETING_QA_HISTORY_POLL_MS)
  }

  #stopReading(): void {
    this.#run++
    clearTimeout(this.#poll)
  }

  #resolveFastMeetingQaFinish({ isAbort, isError, isDisconnect }: { isAbort: boolean; isError: boolean; isDisconnect: boolean }): void {
    const turn = this.#turn
    if (!turn || isAbort) return
    if (isError && turn.serverErrorText !== undefined) return this.#giveUp(turn.serverErrorText || genericError())
    if (isError || isDisconnect) this.engine.clearError()
    else if (this.engine.lastMessage?.role === 'assistant' && extractPlainText(this.engine.lastMessage)) this.#finish(true)
    this.readHistory()
  }

  #await(turn: Turn): void {
    this.#turn = turn
    clearTimeout(this.#timeout)
    this.#timeout = setTimeout(() => this.#onTimeout(turn), ANSWER_TIMEOUT_MS)
    this.#state.setState({ awaiting: true, timedOut: false })
  }

  #onTimeout(turn: Turn): void {
    if (turn.hasTimedOut) return this.#giveUp()
    turn.hasTimedOut = true
    this.#letGo()
    this.#report(false)
    this.#state.setState({ awaiting: false, timedOut: true })
  }

  /** Ends the wait and offers the question again. */
  #giveUp(reason = 'This question was not answered. Retry to ask it again.'): void {
    this.#givenUp = this.#questionCount
    this.#state.setState({ failedQuestion: this.lastQuestion, sendError: new Error(reason) })
    this.#finish(false)
  }

  #finish(success: boolean, messageCount?: number): void {
    this.#report(success, messageCount)
    this.#turn = null
    this.#letGo()
    clearTimeout(this.#timeout)
    this.#state.setState({ awaiting: false, timedOut: false })
  }

  #letGo(): void {
    this.#stopReading()
    if (isRunning(this.engine.status)) detach(this.engine.stop(), 'leave a quick answer')
  }

  #report(success: boolean, message_count = this.engine.messages.length): void {
    if (this.#turn?.startedAt === undefined) return
    const total_response_time_ms = Math.round(performance.now() - this.#turn.startedAt)
    this.#turn.startedAt = undefined
    trackResponseCompleted({ chat_mode: 'meeting_qa', message_count, total_response_time_ms, success })
  }
}

/** Of the answer to the last question. */
function answerLength(messages: UIMessage[]): number {
  const asked = messages.findLastIndex(({ role }) => role === 'user')
  return messages.slice(asked + 1).reduce((length, message) => length + extractPlainText(message).length, 0)
}

function genericError(): string {
  return translate('desktop:fastMeetingQAChat.error.generic', 'Something went wrong. Please try again.')
}
