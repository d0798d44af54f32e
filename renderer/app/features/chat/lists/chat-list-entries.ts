import type { Chat } from '#packages/openapi-client/operations/index.ts'
import { FAST_MEETING_QA_AGENT, type MeetingChats, type ThreadDescriptor } from '../../chat-state/stored-meeting-chat-index.ts'

export interface ChatListEntry {
  data: Chat
}

/** A chat that moved to another page while the list was being read stays where it was first seen. */
export function flattenChatListPages(pages: { list_data?: { data?: Chat | null }[] }[]): ChatListEntry[] {
  const entries = new Map<string, ChatListEntry>()
  for (const { data } of pages.flatMap(({ list_data = [] }) => list_data)) {
    if (data && !entries.has(data.id)) entries.set(data.id, { data })
  }
  return [...entries.values()]
}

/** Adds the quick questions about meetings, which only this device lists. */
export function mergeMeetingChats(chats: ChatListEntry[], meetings: MeetingChats): ChatListEntry[] {
  const threads = Object.values(meetings).flatMap((meeting) => meeting.threads)
  return withThreads(
    chats,
    threads.filter(({ agent }) => agent === FAST_MEETING_QA_AGENT)
  )
}

/** The chats of one meeting: those that the backend lists for it, then those that only this device remembers. */
export function mergeMeetingScopedChats(chats: ChatListEntry[], meetingId: string, threads: readonly ThreadDescriptor[]): ChatListEntry[] {
  const ofMeeting = chats.filter(({ data }) => data.origin_resource_type === 'meeting' && data.origin_resource_id === meetingId)
  return withThreads(ofMeeting, threads)
}

function withThreads(chats: ChatListEntry[], threads: readonly ThreadDescriptor[]): ChatListEntry[] {
  const listed = new Set(chats.map(({ data }) => data.id))
  return [...chats, ...threads.filter(({ chatId }) => !listed.has(chatId)).map(minimalEntry)]
}

function minimalEntry({ chatId: id, title, lastMessagedAt }: ThreadDescriptor): ChatListEntry {
  return { data: { id, title, last_messaged_at: lastMessagedAt, created_at: lastMessagedAt ?? '', updated_at: lastMessagedAt ?? '' } }
}
