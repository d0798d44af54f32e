import { createStore } from 'zustand'
import {
  Chat,
  CHAT_SOURCE,
  ChatDataPartType,
  collectBackgroundToolCallIds,
  CompactionStatusValue,
  countQuestions,
  isContinuedReplyStart,
  PartyKitChatTransport,
  type ApplicationContext,
  type DeferredToolResponse,
  type FeedbackByMessageId,
  type HydrationSinks,
  type UIMessage
} from '#packages/chat-core/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isRecord } from '../../../base/storage/json.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { findInstance, isRunning, withNotifyStatus } from '../../chat-state/chat-instances.ts'
import { notifyStatusAtRest } from '../../chat-state/chat-progress.ts'
import {
  composerField,
  moveWords,
  returnWords,
  sendWordsAgain,
  wordsArrived,
  wordsAsked,
  wordsStored
} from '../../chat-state/unsent-words.ts'
import { isLookupableMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { passOverRequests } from '../approvals/pass-over-requests.ts'
import { trackMessageSent, trackResponseCompleted } from '../chat-events.ts'
import { notifyCompletion } from '../instance/notify-completion.ts'
import { refreshAuthToken, roomAccess, type RoomStatus } from '../instance/room-access.ts'
import { refreshChatLists } from '../lists/use-chat-list.ts'
import { questionsIn } from '../message-text/message-text.ts'
import { ChatHistory, fetchChatMessages } from './chat-history.ts'

const chats = () => useChatInstanceStore.getState()

/** What was asked, with the messages before it. */
interface Question {
  id: string
  text: string
  before: UIMessage[]
  /** The question did not reach the backend, and is in the composer again. */
  isReturned?: boolean
}

/** What became of the user's stop of the latest turn. An unconfirmed one has not reached the room in time. */
type StopState = 'asked' | 'unconfirmed' | null

/** One open chat: its engine, its room and its history. It goes on whether it is drawn or not. */
export class FullChat {
  readonly engine: Chat
  readonly history: ChatHistory
  readonly state = createStore(() => ({
    isCompacting: false,
    feedbackByMessageId: {} as FeedbackByMessageId,
    stop: null as StopState
  }))
  /** Otherwise it was begun here. */
  readonly isFromHistory: boolean
  readonly #instanceId: string
  readonly #transport: PartyKitChatTransport
  readonly #abort = new AbortController()
  /** Of the question that is being answered. A reply that was rejoined or carried on has none, and is not reported. */
  #timing: { submittedAt: number; firstTokenMs?: number } | null = null
  /** The question that began the latest turn. It can be asked again. */
  #question: Question | null = null
  readonly #unconfirmedCalls = new Set<string>()

  constructor(instanceId: string, getApplicationContext: () => ApplicationContext) {
    this.#instanceId = instanceId
    this.isFromHistory = this.#chatId !== null
    const sinks: HydrationSinks = {
      setMessages: (messages) => (this.engine.messages = messages),
      setFeedback: (feedbackByMessageId) => this.state.setState({ feedbackByMessageId })
    }
    const transport = this.#createTransport(sinks, getApplicationContext)
    const engine = new Chat({ transport, onData: (part) => this.#onData(part), onFinish: (end) => this.#onFinish(end) })
    this.#transport = transport
    this.engine = engine
    engine['~registerStatusCallback'](() => this.#onStatus())
    this.history = new ChatHistory({
      engine,
      transport,
      sinks,
      getChatId: () => this.#chatId,
      onLoaded: (room) => this.#onHistoryLoaded(room),
      onGone: (chatId) => this.#onGone(chatId)
    })
    this.#onStatus()
    this.history.load()
  }

  readonly send = (text: string): void => this.#ask(text, { body: { chat_source: CHAT_SOURCE.AskKiroaInput } })

  /** Asks the last question again. After a decision that could repeat a change, so there it looks up what has become of it. */
  readonly handleRetry = (): void => {
    this.clearError()
    if (!this.#question) this.history.load()
    else this.#ask(this.#question.isReturned ? sendWordsAgain(this.#field) : this.#question.text)
  }

  readonly clearError = (): void => {
    this.engine.clearError()
    this.state.setState({ stop: null })
  }

  /** The room ends the turn, so that the next question does not overtake its run. */
  readonly handleStop = (): void => {
    const question = this.#question
    this.#question = null
    this.state.setState({ stop: 'asked' })
    if (this.#transport.requestUserStop() && question) this.#takeBack(question)
    else if (question) wordsArrived(this.#field, question.text)
  }

  readonly rate = (messageId: string, rating: FeedbackByMessageId[string] | null): void => {
    const { [messageId]: _before, ...others } = this.state.getState().feedbackByMessageId
    this.state.setState({ feedbackByMessageId: rating ? { ...others, [messageId]: rating } : others })
  }

  /** Sends a decision and follows the reply. False when its arrival was unsure: the history, loaded anew by then, knows. */
  readonly sendResponse = async (response: DeferredToolResponse): Promise<boolean> => {
    const wasRunning = isRunning(this.engine.status)
    this.#transport.sendDeferredToolResponse(response)
    // A refusal is followed at once by a stop, which is not meant for the stream that confirms it.
    await Promise.resolve()
    if (!wasRunning) await this.#resume()
    await this.#untilIdle()
    const unconfirmed = Object.keys(response.data).filter((toolCallId) => this.#unconfirmedCalls.delete(toolCallId))
    // A decision that was given in the middle of a stream is answered by the next one, which nobody follows yet.
    if (unconfirmed.length > 0 || wasRunning) await this.history.reload()
    return unconfirmed.length === 0
  }

  dispose(): void {
    this.history.dispose()
    this.#abort.abort()
    this.#transport.dispose()
  }

  get #instance() {
    return findInstance(chats(), this.#instanceId)
  }

  get #chatId(): string | null {
    return this.#instance?.chatId ?? null
  }

  get #field(): string {
    return composerField(this.#instance ?? { chatId: null })
  }

  get #isActive(): boolean {
    return chats().activeInstanceId === this.#instanceId
  }

  #createTransport(hydrationSinks: HydrationSinks, getApplicationContext: () => ApplicationContext): PartyKitChatTransport {
    const resumeSoon = () => queueMicrotask(() => detach(this.#resume(), 'follow a reply'))
    return new PartyKitChatTransport({
      ...roomAccess(),
      clientType: 'chat_ui',
      refreshAuthToken,
      getApplicationContext,
      hydrationSinks,
      fetchChatMessages,
      getChatId: () => this.#chatId,
      getMessages: () => this.engine.messages,
      getAbortSignal: () => this.#abort.signal,
      getChatOriginResource: () => {
        const id = this.#instance?.meetingId
        return isLookupableMeetingId(id) ? { type: 'meeting', id } : null
      },
      onChatCreated: (chatId) => {
        chats().setInstanceChatId(this.#instanceId, chatId)
        if (this.#question && !this.#question.isReturned) wordsAsked(this.#field, this.#question.text, chatId, 0)
        detach(refreshChatLists(), 'list the chats')
      },
      resumeStream: resumeSoon,
      onUnclaimedStream: ({ firstChunk }) => {
        const isAdopted = this.engine.status === 'ready' && isContinuedReplyStart({ firstChunk, messages: this.engine.messages })
        if (isAdopted) resumeSoon()
        return isAdopted
      },
      // That there is one keeps the late outputs of background calls from the engine.
      onBackgroundToolCall: () => undefined,
      onDeferredResponseUnconfirmed: (toolCallIds) => toolCallIds.forEach((id) => this.#unconfirmedCalls.add(id)),
      onStopUnconfirmed: (isUnconfirmed) => {
        if (isUnconfirmed || this.state.getState().stop === 'unconfirmed')
          this.state.setState({ stop: isUnconfirmed ? 'unconfirmed' : null })
      }
    })
  }

  #ask(text: string, options?: { body: object }): void {
    if (!text.trim()) return
    if (isRunning(this.engine.status)) return returnWords(this.#field, text)
    const id = crypto.randomUUID()
    this.#timing = { submittedAt: performance.now() }
    this.#question = { id, text, before: this.engine.messages }
    this.state.setState({ stop: null })
    trackMessageSent(this.#chatId)
    // Of a history that could not be loaded nobody knows how many questions it has.
    const after = this.history.state.getState().hydrationFailed ? Infinity : countQuestions(this.engine.messages)
    wordsAsked(this.#field, text, this.#chatId, after)
    this.engine.messages = passOverRequests(this.engine.messages)
    detach(this.engine.sendMessage({ id, parts: [{ type: 'text', text }] }, options), 'send a question')
  }

  /** The backend never got the question, so it is the user's again. */
  #takeBack(question: Question): void {
    question.isReturned = true
    this.engine.messages = question.before
    returnWords(this.#field, question.text)
  }

  #resume(): Promise<void> {
    this.#question = null
    this.state.setState({ stop: null })
    return this.engine.resumeStream()
  }

  #untilIdle(): Promise<void> {
    return new Promise((resolve) => {
      const check = () => {
        if (isRunning(this.engine.status)) return
        stop()
        resolve()
      }
      const stop = this.engine['~registerStatusCallback'](check)
      check()
    })
  }

  #onStatus(): void {
    const { status, messages } = this.engine
    chats().syncHookStatus(this.#instanceId, status)
    if (status === 'ready') this.#transport.trackBackgroundToolCalls(collectBackgroundToolCallIds(messages))
    if (status === 'streaming' && this.#timing) this.#timing.firstTokenMs ??= Math.round(performance.now() - this.#timing.submittedAt)
    if (status === 'error') this.#reportResponse(false)
    if (status !== 'submitted') this.#settleQuestion()
  }

  /** The turn of the latest question has begun, or has failed before it could. */
  #settleQuestion(): void {
    const question = this.#question
    if (!question || question.isReturned || this.#abort.signal.aborted) return
    // Nothing has answered it, and no history has brought it.
    if (this.engine.status === 'error' && this.engine.lastMessage?.id === question.id) this.#takeBack(question)
    else wordsArrived(this.#field, question.text)
  }

  #onData({ type, data }: { type: string; data: unknown }): void {
    if (type === ChatDataPartType.ChatTitleUpdated) detach(refreshChatLists(), 'list the chats')
    if (type !== ChatDataPartType.CompactionStatus || !isRecord(data)) return
    if (data.status === CompactionStatusValue.Started) this.state.setState({ isCompacting: true })
    if (data.status === CompactionStatusValue.Completed) this.state.setState({ isCompacting: false })
  }

  #onFinish({ isAbort, isError, isDisconnect }: { isAbort: boolean; isError: boolean; isDisconnect: boolean }): void {
    const chatId = this.#chatId
    const success = !isAbort && !isError && !isDisconnect && this.state.getState().stop === null
    this.state.setState({ isCompacting: false })
    if (chatId) chats().notifyStreamComplete(this.#instanceId, { chatId, isActive: this.#isActive })
    this.#reportResponse(success)
    if (chatId && success && !this.#isActive) notifyCompletion(chatId, this.#instance?.title || 'Ask Kiroa', this.engine.messages)
  }

  #reportResponse(success: boolean): void {
    if (!this.#timing) return
    trackResponseCompleted({
      chat_id: this.#chatId ?? undefined,
      chat_mode: 'full_chat',
      message_count: this.engine.messages.length,
      total_response_time_ms: Math.round(performance.now() - this.#timing.submittedAt),
      time_to_first_token_ms: this.#timing.firstTokenMs,
      success
    })
    this.#timing = null
  }

  #onHistoryLoaded(room: RoomStatus): void {
    const isUnanswered = room !== 'streaming' && this.engine.lastMessage?.role === 'user'
    wordsStored(this.#field, this.#chatId, questionsIn(isUnanswered ? this.engine.messages.slice(0, -1) : this.engine.messages))
    this.#transport.trackBackgroundToolCalls(collectBackgroundToolCallIds(this.engine.messages))
    if (room === 'streaming') return detach(this.#resume(), 'rejoin an answer')
    if (room === 'not_streaming' && chats().chatNotifyStatus[this.#chatId ?? ''] === 'streaming') {
      useChatInstanceStore.setState((state) => withNotifyStatus(state, this.#chatId, notifyStatusAtRest(state, this.#instanceId)))
    }
  }

  /** The chat was deleted elsewhere. Its meeting gets a new one, and what is written to it goes to the next new one. */
  #onGone(chatId: string): void {
    const meetingId = this.#isActive && this.#instance?.meetingId
    moveWords(this.#field, composerField({ ...this.#instance, chatId: null }), false)
    chats().cleanupInstancesForChat(chatId)
    if (meetingId) chats().openMeetingChat(meetingId)
    detach(refreshChatLists(), 'list the chats')
  }
}
