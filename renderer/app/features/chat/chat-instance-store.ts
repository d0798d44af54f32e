/** @unbuilt Only holds the place of the assistant. */

import { create } from 'zustand'

interface ChatInstanceState {
  /** Shows a chat; false when too many others are busy. */
  openChatInInstance(chatId: string): boolean
}

/** The chats that are open side by side. */
export const useChatInstanceStore = create<ChatInstanceState>(() => ({ openChatInInstance: () => true }))
