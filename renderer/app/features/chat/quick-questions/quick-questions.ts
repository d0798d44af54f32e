/*
 * Runs the question-and-answer session about one meeting. On construction it finds the session id
 * and, for a saved session, has the stored messages read. A send posts the question and then has
 * the answers object follow the reply, while a handoff forks the session into a full chat and
 * queues the question there. Everything goes through one store, which the answers object holds
 * too. Disposal cancels no request here, so the success paths check the flag before they store an
 * awaited result.
 */
import { countQuestions } from '#packages/chat-core/index.ts'
import { ChatService, MeetingService } from '#packages/openapi-client/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { findInstance } from '../../chat-state/chat-instances.ts'
import { GLOBAL_DOCK_SCOPE } from '../../dock-state/dock-store.ts'
import { findFastMeetingQAChatThread } from '../../chat-state/meeting-chat-index-store.ts'
import { FAST_MEETING_QA_AGENT } from '../../chat-state/stored-meeting-chat-index.ts'
import { composerField, returnWords, wordsArrived, wordsAsked, wordsStored } from '../../chat-state/unsent-words.ts'
import { isLookupableMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { trackMeetingQAHandedOff, trackMeetingQAMessageSent } from '../chat-events.ts'
import { LOAD_FAILURE } from '../instance/load-states.tsx'
import { withChatHydrationTimeout } from '../instance/room-access.ts'
import { refreshChatLists } from '../lists/use-chat-list.ts'
import { questionsIn } from '../message-text/message-text.ts'
import { QuickAnswers } from './quick-answers.ts'
import { toFastMeetingQAChatError } from './quick-history.ts'
import { createQuickState } from './quick-state.ts'

const HANDOFF_FAILURE = "Couldn't open Ask Kiroa. Please try again."
/**
 * Spread into the state when a send or a handoff starts. It leaves loadError out, so a new attempt
 * does not hide that the conversation failed to load.
 */
const NO_ERRORS = { sendError: null, failedQuestion: null, handoffFailed: false }

interface Place {
  instanceId: string
  meetingId: string
  /** The session of a conversation that is opened again, or the id for one that is to begin afresh. */
  chatId: string | null
}

/** The quick questions about one meeting: their session, the asking, and the way on into a full chat. */
export class QuickQuestions {
  readonly state = createQuickState()
  /**
   * Fields are initialised from top to bottom, so the state has to stand above this line and the
   * engine below it. The callback needs #place, which the constructor body sets later, so it must
   * not run while QuickAnswers is being constructed.
   */
  readonly #answers = new QuickAnswers(this.state, (messages) =>
    wordsStored(this.#field, this.state.getState().sessionId, questionsIn(messages))
  )
  readonly engine = this.#answers.engine
  readonly #place: Place
  #isDisposed = false

  constructor(place: Place) {
    this.#place = place
    // Without a lookup, isLoading keeps its initial true, and send puts each question back in the
    // field.
    if (isLookupableMeetingId(place.meetingId)) detach(this.#findSession(), 'find the quick questions')
  }

  /** Answers whether the backend took the question. It never rejects. */
  async send(text: string): Promise<boolean> {
    const question = text.trim()
    const { sessionId, hasConversation, isLoading, isHandingOff, loadError } = this.state.getState()
    if (!question) return false
    // During loading the session id may still be the empty initial one, so nothing is posted yet.
    // The words go back to the field instead of being lost.
    if (isLoading || isHandingOff || loadError || this.#answers.isTurnPending) {
      returnWords(this.#field, question)
      return false
    }
    this.state.setState(NO_ERRORS)
    trackMeetingQAMessageSent({ hasPersistedSession: hasConversation })
    // Counted before begin runs, so the number covers the earlier questions and not this one.
    wordsAsked(this.#field, question, sessionId, countQuestions(this.engine.messages))
    this.#answers.begin(question)
    try {
      const request = { path: { meeting_id: this.#place.meetingId }, body: { question, session_id: sessionId } }
      await MeetingService.askMeetingQaApiV1MeetingsMeetingIdQaPost({ ...request, throwOnError: true })
    } catch (failure) {
      // Awaited, so that the words are settled before the caller gets false. False also covers a
      // question that went on in a full chat, because this session did not take it.
      await this.#onRefused(question, toFastMeetingQAChatError(failure))
      return false
    }
    // Stands before the disposal check, because the backend has the question even if the view has
    // closed meanwhile.
    wordsArrived(this.#field, question)
    if (this.#isDisposed) return false
    this.state.setState({ hasConversation: true })
    this.#answers.follow()
    return true
  }

  /** Looks for what was asked elsewhere meanwhile, or for a conversation that could not be loaded. */
  refresh(): void {
    const { hasConversation, isLoading, loadError } = this.state.getState()
    if (loadError) this.retry()
    else if (hasConversation && !isLoading && !this.#answers.isTurnPending) this.#answers.readHistory()
  }

  retry(): void {
    // Loading shows only when there are no messages yet; otherwise they stay in view during the
    // retry.
    const isEmpty = this.engine.messages.length === 0
    this.state.setState({ loadError: null, isLoading: isEmpty })
    // An empty session id means that the lookup itself did not succeed, so that step has to run
    // again before any history can be read.
    if (this.state.getState().sessionId) this.#answers.retry()
    else detach(this.#findSession(), 'find the quick questions')
  }

  clearError(): void {
    this.state.setState({ sendError: null, loadError: null, handoffFailed: false })
    this.#answers.dismiss()
  }

  /** Goes on in a full chat, which begins with this conversation and gets the last question again. */
  async handOffToAskKiroa(): Promise<void> {
    const question = this.#answers.lastQuestion
    // The full chat begins by being asked the last question, so without one there is nothing to
    // hand over. The isHandingOff check keeps a second click from forking the session twice.
    if (!question || this.#answers.isTurnPending || this.state.getState().isHandingOff) return
    this.state.setState({ ...NO_ERRORS, isHandingOff: true })
    try {
      const chatId = await this.#fork(HANDOFF_FAILURE)
      if (this.#isDisposed) return
      const isOpened = this.#continueIn(chatId, question)
      trackMeetingQAHandedOff({ outcome: isOpened ? 'opened' : 'rejected' })
      this.state.setState({ handoffFailed: !isOpened })
    } catch (failure) {
      trackMeetingQAHandedOff({ outcome: 'failed' })
      this.state.setState({ handoffFailed: true, sendError: toFastMeetingQAChatError(failure, HANDOFF_FAILURE) })
    } finally {
      // Runs for the early return on disposal as well, so the flag is not left set.
      this.state.setState({ isHandingOff: false })
    }
  }

  dispose(): void {
    this.#isDisposed = true
    this.#answers.dispose()
  }

  get #field(): string {
    // Looked up at each use, because the instance can change after construction:
    // rememberConversation gives it a chat id, for example. The original place serves once the
    // instance is gone.
    const place = findInstance(useChatInstanceStore.getState(), this.#place.instanceId) ?? this.#place
    return composerField({ ...place, agent: FAST_MEETING_QA_AGENT })
  }

  async #findSession(): Promise<void> {
    const { meetingId, chatId } = this.#place
    try {
      const saved = chatId ? findFastMeetingQAChatThread(chatId)?.chatId : await fetchSessionId(meetingId)
      if (this.#isDisposed) return
      // A chat id that the index does not know is kept as the id of a new session: 'a' gives
      // sessionId 'a' and isLoading false. With neither id a random one is made. Loading goes on
      // only for a saved session, whose history is read next.
      this.state.setState({ sessionId: saved || chatId || crypto.randomUUID(), isLoading: Boolean(saved) })
      if (saved) this.#answers.readHistory()
    } catch (failure) {
      this.state.setState({ isLoading: false, loadError: toFastMeetingQAChatError(failure, LOAD_FAILURE) })
    }
  }

  /** A conversation whose meeting is gone moves into a full chat; any other question is in its field again. */
  async #onRefused(question: string, refusal: Error): Promise<void> {
    // The case is recognised by the exact message text, and it counts only if there is a
    // conversation to carry over.
    const isMeetingGone = refusal.message === 'No meeting found' && this.state.getState().hasConversation
    const outcome = isMeetingGone
      ? await this.#fork('Could not continue this conversation. Please try again.').catch((failure) => toFastMeetingQAChatError(failure))
      : refusal
    if (this.#isDisposed) return
    this.#answers.withdraw()
    // A string is the id of the forked chat. If that chat cannot be opened, the outcome is still a
    // string, so the next line leaves the error from #continueIn in place and the words return to
    // the field.
    if (typeof outcome === 'string' && this.#continueIn(outcome, question)) return wordsArrived(this.#field, question)
    if (outcome instanceof Error) this.state.setState({ sendError: outcome })
    returnWords(this.#field, question)
  }

  async #fork(failure: string): Promise<string> {
    const body = { source_agent_session_id: this.state.getState().sessionId }
    const { data } = await ChatService.handoffToChatApiV1ChatHandoffPost({ body, throwOnError: true })
    if (!data.chat_id) throw new Error(failure)
    // Detached, so the handoff does not wait for the lists.
    detach(refreshChatLists(), 'list the chats')
    return data.chat_id
  }

  #continueIn(chatId: string, question: string): boolean {
    const chats = useChatInstanceStore.getState()
    if (!chats.openChatInInstance(chatId, 'Meeting conversation')) {
      chats.switchToInstance(this.#place.instanceId)
      this.state.setState({ sendError: new Error('Too many active chats. Close one to continue this conversation.') })
      return false
    }
    const panel = useAskKiroaPanelStore.getState()
    panel.open({ scope: GLOBAL_DOCK_SCOPE })
    panel.queuePrompt(question, chatId)
    // useFastMeetingQAChatSession compares this with the current count, to offer no second handoff
    // until the messages change.
    this.state.setState({ handedOffAtCount: this.engine.messages.length })
    return true
  }
}

async function fetchSessionId(meeting_id: string): Promise<string | null | undefined> {
  const request = MeetingService.getMeetingQaSessionApiV1MeetingsMeetingIdQaSessionGet({ path: { meeting_id }, throwOnError: true })
  return (await withChatHydrationTimeout(request)).data.session_id
}
