import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { findInstance } from '../../chat-state/chat-instances.ts'
import { findFastMeetingQAChatThread } from '../../chat-state/meeting-chat-index-store.ts'

export const MEETING_CHAT_TITLE = 'Meeting chat'

/** Notes a session of quick questions as a chat of its meeting, so that it is listed and opens again. */
export function rememberConversation(instanceId: string, sessionId: string, meetingTitle: string | null | undefined): void {
  const chats = useChatInstanceStore.getState()
  const instance = findInstance(chats, instanceId)
  if (!instance?.meetingId) return
  if (instance.chatId === sessionId && findFastMeetingQAChatThread(sessionId)) return
  chats.setInstanceTitle(instanceId, meetingTitle?.trim() || MEETING_CHAT_TITLE)
  chats.setInstanceChatId(instanceId, sessionId)
}
