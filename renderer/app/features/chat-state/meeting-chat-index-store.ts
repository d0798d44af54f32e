import { create } from 'zustand'
import {
  FAST_MEETING_QA_AGENT,
  loadIdentity,
  sortThreads,
  updateCurrentIdentity,
  type MeetingChatEntry,
  type MeetingChats,
  type ThreadDescriptor
} from './stored-meeting-chat-index.ts'

interface MeetingChatIndexState {
  /** Whose chats these are. Without it nothing is remembered. */
  identityKey: string | null
  meetings: MeetingChats
  initializeIdentity(identityKey: string): void
  /** Notes a chat as the meeting's last. One that is known keeps its agent, unless another is given. */
  upsertThread(meetingId: string, thread: ThreadDescriptor): void
  updateThreadTitle(chatId: string, title: string): void
  touchThread(chatId: string, lastMessagedAt?: string): void
  removeChat(chatId: string): void
}

/** Which chats belong to which meeting, kept on this device, so that a meeting opens with its last conversation. */
export const useMeetingChatIndexStore = create<MeetingChatIndexState>((set, get) => {
  const save = (meetings: MeetingChats) => {
    const { identityKey } = get()
    if (identityKey === null) return
    set({ meetings })
    updateCurrentIdentity(identityKey, meetings)
  }

  /** All meetings, with those changed that have such a thread; undefined when none has. */
  const changeMeetingsWith = (isMeant: (thread: ThreadDescriptor) => boolean, change: (entry: MeetingChatEntry) => MeetingChatEntry) => {
    const { meetings } = get()
    const meant = Object.entries(meetings).filter(([, { threads }]) => threads.some(isMeant))
    if (meant.length === 0) return undefined
    return { ...meetings, ...Object.fromEntries(meant.map(([meetingId, entry]) => [meetingId, change(entry)])) }
  }

  return {
    identityKey: null,
    meetings: {},
    initializeIdentity: (identityKey) => set({ identityKey, meetings: loadIdentity(identityKey) }),

    upsertThread(meetingId, { agent, ...thread }) {
      const { chatId } = thread
      if (!meetingId || !chatId) return
      const { meetings } = get()
      const threads = meetings[meetingId]?.threads ?? []
      const merged = { ...threads.find((known) => known.chatId === chatId), ...thread, ...(agent && { agent }) }
      save({ ...meetings, [meetingId]: { lastChatId: chatId, threads: sortThreads([...withoutChat(threads, chatId), merged]) } })
    },

    updateThreadTitle(chatId, title) {
      const meetings = changeMeetingsWith(
        (thread) => thread.chatId === chatId && thread.title !== title,
        (entry) => ({ ...entry, threads: withChangedChat(entry.threads, chatId, { title }) })
      )
      if (meetings) save(meetings)
    },

    touchThread(chatId, lastMessagedAt = new Date().toISOString()) {
      const meetings = changeMeetingsWith(
        (thread) => thread.chatId === chatId,
        ({ threads }) => ({ lastChatId: chatId, threads: sortThreads(withChangedChat(threads, chatId, { lastMessagedAt })) })
      )
      if (meetings) save(meetings)
    },

    removeChat(chatId) {
      const meetings = changeMeetingsWith(
        (thread) => thread.chatId === chatId,
        (entry) => {
          const threads = withoutChat(entry.threads, chatId)
          return { lastChatId: threads[0]?.chatId ?? null, threads }
        }
      )
      if (meetings) save(Object.fromEntries(Object.entries(meetings).filter(([, { threads }]) => threads.length > 0)))
    }
  }
})

/** The thread of a chat that holds quick questions about a meeting. The backend's chat list does not know those. */
export function findFastMeetingQAChatThread(chatId: string): (ThreadDescriptor & { meetingId: string }) | undefined {
  for (const [meetingId, { threads }] of Object.entries(useMeetingChatIndexStore.getState().meetings)) {
    const found = threads.find((thread) => thread.chatId === chatId && thread.agent === FAST_MEETING_QA_AGENT)
    if (found) return { ...found, meetingId }
  }
  return undefined
}

function withoutChat(threads: ThreadDescriptor[], chatId: string): ThreadDescriptor[] {
  return threads.filter((thread) => thread.chatId !== chatId)
}

function withChangedChat(threads: ThreadDescriptor[], chatId: string, change: Partial<ThreadDescriptor>): ThreadDescriptor[] {
  return threads.map((thread) => (thread.chatId === chatId ? { ...thread, ...change } : thread))
}
