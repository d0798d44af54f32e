import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { findInstance } from '../../chat-state/chat-instances.ts'
import { useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { FAST_MEETING_QA_AGENT } from '../../chat-state/stored-meeting-chat-index.ts'

export const MEETING_CHAT_TITLE = 'Meeting chat'

/** Notes a session of quick questions as a chat of its meeting, so that it is listed and opens again. */
export function rememberConversation(instanceId: string, sessionId: string, meetingTitle: string | null | undefined): void {
  const chats = useChatInstanceStore.getState()
  const instance = findInstance(chats, instanceId)
  if (!instance?.meetingId) return
  const title = meetingTitle?.trim()
  if (instance.chatId !== sessionId) {
    chats.setInstanceTitle(instanceId, title || MEETING_CHAT_TITLE)
    return chats.setInstanceChatId(instanceId, sessionId)
  }
  const index = useMeetingChatIndexStore.getState()
  if (index.meetings[instance.meetingId]?.threads.some(({ chatId }) => chatId === sessionId)) return
  index.upsertThread(instance.meetingId, {
    chatId: sessionId,
    agent: FAST_MEETING_QA_AGENT,
    title: title || instance.title || MEETING_CHAT_TITLE,
    lastMessagedAt: new Date().toISOString()
  })
}
