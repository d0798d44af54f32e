import { ChatService } from '#packages/openapi-client/index.ts'
import type { UpdateChatBody } from '#packages/openapi-client/operations/index.ts'
import { toast } from '#packages/ui/index.ts'
import { reportError } from '../../../base/error-reporting/error-reporting.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { findFastMeetingQAChatThread, useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { refreshChatLists } from './use-chat-list.ts'

const actions = { renameChat, deleteChat, toggleStar }

/** What the user can do to a chat. The lists change only once the backend has agreed. */
export function useChatActions() {
  return actions
}

/** Quick questions have their title on this device only. */
async function renameChat(chatId: string, title: string): Promise<void> {
  const isOnBackend = !findFastMeetingQAChatThread(chatId)
  if (isOnBackend && !(await updateChat(chatId, { title }, 'chat-rename', "Couldn't rename chat"))) return
  useMeetingChatIndexStore.getState().updateThreadTitle(chatId, title)
  const { chatInstances, setInstanceTitle } = useChatInstanceStore.getState()
  for (const instance of chatInstances) if (instance.chatId === chatId) setInstanceTitle(instance.instanceId, title)
}

function toggleStar(chatId: string, starred: boolean): Promise<boolean> {
  return updateChat(chatId, { starred }, 'chat-star', starred ? "Couldn't pin chat" : "Couldn't unpin chat")
}

/** Rejects when it fails: the caller tells the user. A chat that the backend no longer has counts as deleted. */
async function deleteChat(chatId: string): Promise<void> {
  const { error, response } = await ChatService.deleteChatApiV1ChatChatIdDelete({ path: { chat_id: chatId } })
  if (error && response?.status !== 404) {
    reportError(error, { tags: { feature: 'chat-delete' } })
    throw error
  }
  useChatInstanceStore.getState().cleanupInstancesForChat(chatId)
  await refreshChatLists()
}

/** Answers whether it worked; of a failure the user has been told. */
async function updateChat(chatId: string, body: UpdateChatBody, feature: string, failure: string): Promise<boolean> {
  const { error } = await ChatService.updateChatApiV1ChatChatIdPatch({ path: { chat_id: chatId }, body })
  if (!error) return refreshChatLists().then(() => true)
  reportError(error, { tags: { feature } })
  toast({ variant: 'destructive', title: failure, description: 'Something went wrong. Please try again.' })
  return false
}
