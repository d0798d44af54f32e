/*
 * Holds the open chats and which one is shown, and decides whether a request shows an open chat
 * again, opens a stored one or begins a new one. Requests for a meeting look among its open chats
 * first, then at the threads remembered in the meeting chat index, and end in createInstance,
 * which makes room by closing an idle chat. When a chat gets its id or its meeting, identify moves
 * the unsent words along with the record. Actions build on a snapshot from get(), so one that
 * calls another action has to read the state again before it builds on it.
 */
import { create } from 'zustand'
import { isLookupableMeetingId } from '../meeting-records/meeting-route-id.ts'
import {
  findEvictable,
  findInstance,
  findLatestActive,
  isRunning,
  selectActiveInstance,
  withChangedInstance,
  withNotifyStatus,
  withoutChatEntries,
  withoutInstances,
  type ChatInstanceRecord,
  type ChatInstances
} from './chat-instances.ts'
import { chatProgressActions, markRead, notifyStatusAtRest, type ChatProgressActions } from './chat-progress.ts'
import { resolveMeetingChatAgent } from './meeting-chat-agent.ts'
import { findFastMeetingQAChatThread, useMeetingChatIndexStore } from './meeting-chat-index-store.ts'
import { PREVIOUS_CHAT_TITLE, type ChatAgent, type ThreadDescriptor } from './stored-meeting-chat-index.ts'
import { asideField, composerField, forgetWords, lastWrittenChat, moveWords, passWordsOn, readWords } from './unsent-words.ts'

const MAX_INSTANCES = 15
const NEW_CHAT_TITLE = 'New chat'

/** Actions that open a chat answer null or false when too many other chats are being answered. */
interface ChatInstanceActions {
  createInstance(chatId?: string | null, options?: Partial<Pick<ChatInstanceRecord, 'meetingId' | 'title' | 'agent'>>): string | null
  closeInstance(instanceId: string): void
  switchToInstance(instanceId: string): void
  /** A new conversation has become a chat of the backend's. */
  setInstanceChatId(instanceId: string, chatId: string): void
  setInstanceTitle(instanceId: string, title: string): void
  /**
   * A chat that is already open is shown again and keeps its own title; the given one then serves
   * only the index.
   */
  openChatInInstance(chatId: string, title?: string, options?: { meetingId?: string | null }): boolean
  /** Shows the meeting's last chat, or a new one. */
  openMeetingChat(meetingId: string): boolean
  startNewMeetingChat(meetingId: string): boolean
  /** Shows the last chat about no meeting. After a start that is the one with unsent words, or a new one. */
  openGlobalChat(): boolean
  /** A new note has got its meeting, and its chats go on as that one's. */
  meetingMade(noteId: string, meetingId: string): void
  /** Forgets a chat that the backend no longer has. */
  cleanupInstancesForChat(chatId: string): void
}

/** The chats that are open side by side. One is shown; the others go on answering. */
export const useChatInstanceStore = create<ChatInstances & ChatInstanceActions & ChatProgressActions>((set, get) => {
  // Answers false for undefined, so that callers can go on to their next choice with ||.
  const switchTo = (instance: ChatInstanceRecord | undefined): boolean => {
    if (instance) get().switchToInstance(instance.instanceId)
    return instance !== undefined
  }

  /** Says what a chat is about, or which of the backend's it is. Its unsent words follow. */
  const identify = (instance: ChatInstanceRecord, change: Partial<Pick<ChatInstanceRecord, 'chatId' | 'meetingId'>>) => {
    const state = get()
    const field = composerField(instance)
    const shown = selectActiveInstance(state)
    // True when the shown chat is a different one that writes in the same field.
    const isOfShown = shown !== null && shown !== instance && composerField(shown) === field
    // A new chat id alone decides the new field; otherwise the changed record does. The words move
    // before set, which notifies subscribers at once, so that these find them under the new field.
    moveWords(field, composerField(change.chatId ? { chatId: change.chatId } : { ...instance, ...change }), isOfShown)
    set(withChangedInstance(state, instance.instanceId, change))
  }

  /** Shows the last of the meeting's chats that this agent answers. After a start that is the one with unsent words. */
  const showMeetingChat = (meetingId: string, agent: ChatAgent | undefined, isAfterStart: boolean): boolean => {
    const fits = (instance: ChatInstanceRecord | null) => instance?.meetingId === meetingId && instance.agent === agent
    // The shown chat comes first because its time need not be the latest: closeInstance makes a
    // neighbour active without renewing lastActiveAt.
    if (fits(selectActiveInstance(get())) || switchTo(findLatestActive(get(), fits))) return true
    const threads = threadsOf(meetingId).filter((thread) => thread.agent === agent)
    const written = isAfterStart ? lastWrittenChat(meetingId, (id) => threads.some(({ chatId }) => chatId === id)) : undefined
    // Only undefined falls back to the newest remembered thread. A null answer is kept and leads
    // to a new chat below.
    const chatId = written === undefined ? threads[0]?.chatId : written
    if (chatId) return get().openChatInInstance(chatId, undefined, { meetingId })
    return get().createInstance(null, { meetingId, agent }) !== null
  }

  return {
    chatInstances: [],
    activeInstanceId: null,
    instanceStatus: {},
    lastActiveAt: {},
    chatNotifyStatus: {},
    chatApprovalsPending: {},
    pageAgents: {},
    ...chatProgressActions(set, get),

    createInstance(chatId = null, { meetingId = null, title = chatId === null ? NEW_CHAT_TITLE : undefined, agent } = {}) {
      // With 15 chats open, an idle one is closed before the new one is added. If all 15 are
      // answering, nothing changes and the answer is null.
      if (get().chatInstances.length >= MAX_INSTANCES) {
        const evictable = findEvictable(get())
        if (!evictable) return null
        get().closeInstance(evictable.instanceId)
      }
      // Read only now, since closeInstance has replaced the list; an earlier snapshot would bring
      // the closed chat back.
      const state = get()
      const instance = { instanceId: newInstanceId(), chatId, meetingId, title, agent }
      // The status is kept by chat id and outlives the instance. A chat reopened as 'streaming' or
      // 'action_needed' stays so; one that is 'unread' or has no status becomes 'read'.
      const shown = state.chatNotifyStatus[chatId ?? '']
      if (shown === 'unread') markRead(instance)
      set({
        chatInstances: [...state.chatInstances, instance],
        ...withActive(state, instance),
        ...withNotifyStatus(state, chatId, shown === undefined || shown === 'unread' ? 'read' : shown)
      })
      return instance.instanceId
    },

    closeInstance(instanceId) {
      const state = get()
      const place = state.chatInstances.findIndex((instance) => instance.instanceId === instanceId)
      if (place < 0) return
      // Of A, B and C, closing B shows A, and closing A shows B. Closing the only chat leaves none
      // active.
      const neighbour = state.chatInstances[place - 1] ?? state.chatInstances[place + 1]
      const activeInstanceId = state.activeInstanceId === instanceId ? (neighbour?.instanceId ?? null) : state.activeInstanceId
      set({ ...withoutInstances(state, [instanceId]), activeInstanceId })
    },

    switchToInstance(instanceId) {
      const state = get()
      const instance = findInstance(state, instanceId)
      if (!instance) return
      const isUnread = state.chatNotifyStatus[instance.chatId ?? ''] === 'unread'
      if (isUnread) markRead(instance)
      set({ ...withActive(state, instance), ...(isUnread && withNotifyStatus(state, instance.chatId, 'read')) })
    },

    setInstanceChatId(instanceId, chatId) {
      const state = get()
      const instance = findInstance(state, instanceId)
      if (!instance) return
      // For a chat that is not running, a status already known for this id wins over 'read' or
      // 'unread', so a pending 'action_needed' survives when meetingMade sets the same id again.
      const atRest = state.chatNotifyStatus[chatId] ?? notifyStatusAtRest(state, instanceId)
      identify(instance, { chatId })
      set(withNotifyStatus(state, chatId, isRunning(state.instanceStatus[instanceId]) ? 'streaming' : atRest))
      const { meetingId, title, agent } = instance
      // A chat whose meeting id is not lookupable stays out of the index here. Once meetingMade
      // has given it the real id, this step runs again and remembers it.
      if (isLookupableMeetingId(meetingId)) rememberThread(meetingId, { chatId, title: title?.trim() || NEW_CHAT_TITLE, agent })
    },

    setInstanceTitle(instanceId, title) {
      const chatId = findInstance(get(), instanceId)?.chatId
      set(withChangedInstance(get(), instanceId, { title }))
      if (chatId) useMeetingChatIndexStore.getState().updateThreadTitle(chatId, title)
    },

    openChatInInstance(chatId, title, { meetingId } = {}) {
      const open = get().chatInstances.find((instance) => instance.chatId === chatId)
      // Only an open chat about no meeting is taken over by the given one; a chat that already has
      // a meeting keeps it. No agent is passed on, so the index keeps the one it knows.
      if (open?.meetingId === null && meetingId) {
        identify(open, { meetingId })
        rememberThread(meetingId, { chatId, title: title?.trim() || open.title?.trim() || PREVIOUS_CHAT_TITLE })
      }
      if (switchTo(open)) return true

      // Finds quick chats only. Their stored agent and meeting go into the new record, and that
      // meeting wins over the caller's.
      const thread = findFastMeetingQAChatThread(chatId)
      const options = { title: title ?? thread?.title, meetingId: thread?.meetingId ?? meetingId, agent: thread?.agent }
      if (get().createInstance(chatId, options)) return true
      // Every open chat is answering, so none could give way. The user is taken to the one used
      // last apart from the shown one, and false still says that the wanted chat did not open.
      switchTo(findLatestActive(get(), ({ instanceId }) => instanceId !== get().activeInstanceId))
      return false
    },

    openMeetingChat(meetingId) {
      const agent = resolveMeetingChatAgent(meetingId)
      const { pageAgents } = get()
      // Looked up before anything is shown or created. Undefined means that no chat of this
      // meeting is open, which showMeetingChat treats as a start; otherwise this is the chat whose
      // words may be passed on.
      const before = findLatestActive(get(), (instance) => instance.meetingId === meetingId)
      set({ pageAgents: { ...pageAgents, [meetingId]: agent } })
      if (!showMeetingChat(meetingId, agent, before === undefined)) return false
      const field = composerField(selectActiveInstance(get())!)
      // What is half written stays on the page when a recording changes the chat under it.
      if (before && pageAgents[meetingId] !== agent && !readWords(field)) passWordsOn(composerField(before), field)
      return true
    },

    startNewMeetingChat(meetingId) {
      const agent = resolveMeetingChatAgent(meetingId)
      // Without an id of their own, quick questions would go on with the meeting's present session.
      return get().createInstance(agent ? crypto.randomUUID() : null, { meetingId, agent }) !== null
    },

    // Chats that the index lists under a meeting are ruled out as candidates. If no written chat
    // is found, createInstance falls back to a null id and the title 'New chat'.
    openGlobalChat: () =>
      switchTo(findLatestActive(get(), ({ meetingId }) => meetingId === null)) ||
      get().createInstance(lastWrittenChat(null, (chatId) => !threadsOf().some((thread) => thread.chatId === chatId))) !== null,

    meetingMade(noteId, meetingId) {
      passWordsOn(asideField(noteId), asideField(meetingId))
      for (const instance of get().chatInstances.filter((open) => open.meetingId === noteId)) {
        // Has to come first: setInstanceChatId reads the meeting from the store and would
        // otherwise still find the note's id.
        identify(instance, { meetingId })
        if (instance.chatId) get().setInstanceChatId(instance.instanceId, instance.chatId)
      }
    },

    cleanupInstancesForChat(chatId) {
      const state = get()
      const showing = state.chatInstances.filter((instance) => instance.chatId === chatId).map(({ instanceId }) => instanceId)
      const rest = withoutInstances(state, showing)
      const wasActive = showing.includes(state.activeInstanceId ?? '')
      // The most recently opened of the remaining chats takes over, not the neighbour as in
      // closeInstance.
      const activeInstanceId = wasActive ? (rest.chatInstances.at(-1)?.instanceId ?? null) : state.activeInstanceId
      set({ ...rest, ...withoutChatEntries(state, chatId), activeInstanceId })
      useMeetingChatIndexStore.getState().removeChat(chatId)
      forgetWords(composerField({ chatId }))
      // An empty chat opens only if this call closed the last one. If the chat was not open, the
      // list stays as it was.
      if (showing.length > 0 && rest.chatInstances.length === 0) get().createInstance()
    }
  }
})

/** The remembered chats of a meeting, or of all, the latest first. */
function threadsOf(meetingId?: string): readonly ThreadDescriptor[] {
  // Without a meeting the lists are joined one after another, each sorted only within itself;
  // openGlobalChat merely searches them for an id.
  const { meetings } = useMeetingChatIndexStore.getState()
  return meetingId === undefined ? Object.values(meetings).flatMap(({ threads }) => threads) : (meetings[meetingId]?.threads ?? [])
}

function withActive({ lastActiveAt }: ChatInstances, { instanceId }: ChatInstanceRecord) {
  // These times drive findLatestActive and findEvictable. If two are equal, the chat later in the
  // list counts as the more recent.
  return { activeInstanceId: instanceId, lastActiveAt: { ...lastActiveAt, [instanceId]: Date.now() } }
}

function rememberThread(meetingId: string, thread: Omit<ThreadDescriptor, 'lastMessagedAt'>): void {
  // The present time puts the thread first in its meeting, and upsertThread makes it the last
  // chat. Before an identity is set, nothing is kept.
  useMeetingChatIndexStore.getState().upsertThread(meetingId, { ...thread, lastMessagedAt: new Date().toISOString() })
}

function newInstanceId(): string {
  // The random part, up to five base-36 characters, tells apart ids made in the same millisecond.
  return `instance-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`
}
