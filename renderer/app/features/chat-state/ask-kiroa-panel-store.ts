import { create } from 'zustand'
import { GLOBAL_DOCK_SCOPE, useDockStore, type DockScope } from '../dock-state/dock-store.ts'
import { composerKeys } from './composer-keys.ts'

interface ChatOrigin {
  originPath?: string
  scope?: DockScope
}

interface AskKiroaPanelState {
  /** The path from which the chat was opened. */
  originPath: string | null
  /** Whose chats the full-page chat shows. */
  historyScope: DockScope
  isHistoryOpen: boolean
  /** A question that one chat has handed to another. Only the chat that it names may send it. */
  queuedPrompt: { text: string; chatId: string } | null
  rememberChatOrigin(origin: ChatOrigin): void
  open(origin?: ChatOrigin): void
  close(): void
  setHistoryOpen(isOpen: boolean): void
  queuePrompt(text: string, chatId: string): void
  consumeQueuedPrompt(): void
}

/** The panel in which the user talks to the assistant. */
export const useAskKiroaPanelStore = create<AskKiroaPanelState>((set, get) => ({
  originPath: null,
  historyScope: GLOBAL_DOCK_SCOPE,
  isHistoryOpen: false,
  queuedPrompt: null,
  rememberChatOrigin: ({ originPath = get().originPath, scope = get().historyScope }) =>
    set({ originPath, historyScope: scope, isHistoryOpen: false }),
  open(origin = {}) {
    useDockStore.getState().openChat()
    composerKeys.take()
    get().rememberChatOrigin(origin)
  },
  close() {
    useDockStore.getState().closeChat()
    set({ isHistoryOpen: false })
  },
  setHistoryOpen: (isHistoryOpen) => set({ isHistoryOpen }),
  queuePrompt: (text, chatId) => set({ queuedPrompt: { text, chatId } }),
  consumeQueuedPrompt: () => set({ queuedPrompt: null })
}))
