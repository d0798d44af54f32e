import { createContext, useContext, useEffect, useEffectEvent } from 'react'
import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import type { ComposerSettings } from './composer-settings.ts'

export interface ChatInstanceProps {
  instanceId: string
  chatId: string | null
  meetingId: string | null | undefined
  /** All stay mounted; only the active one is drawn, with its composer in the dock's footer. */
  isActive: boolean
  inputAppearance?: 'standalone' | 'integrated'
  showEmptySuggestions?: boolean
}

/** What of a chat is there before the rest has loaded: its composer in the dock, and a question that was asked meanwhile. */
interface ChatShell extends Pick<ChatInstanceProps, 'inputAppearance'> {
  composerName: string
  heldPrompt: string | null
  holdPrompt: (text: string | null) => void
  setDockComposer: (settings: ComposerSettings | null) => void
}

export const ChatShellContext = createContext<ChatShell | null>(null)

export function useChatShell(): ChatShell {
  const shell = useContext(ChatShellContext)
  if (!shell) throw new Error('useChatShell must be used inside ChatInstance')
  return shell
}

/** Sends the question that was asked while the chat loaded, as soon as it can be. */
export function useHeldPrompt(canSend: boolean, send: (text: string) => void): void {
  const { heldPrompt, holdPrompt } = useChatShell()
  const sendNow = useEffectEvent(send)
  useEffect(() => {
    if (!canSend || heldPrompt === null) return
    holdPrompt(null)
    sendNow(heldPrompt)
  }, [canSend, heldPrompt, holdPrompt])
}

/** Sends the question that another chat has handed to this one, and to no other. */
export function useQueuedPrompt(chatId: string | null, canSend: boolean, send: (text: string) => void): void {
  const text = useAskKiroaPanelStore(({ queuedPrompt }) => (queuedPrompt?.chatId === chatId ? queuedPrompt.text : null))
  const sendNow = useEffectEvent(send)
  useEffect(() => {
    if (!canSend || text === null) return
    useAskKiroaPanelStore.getState().consumeQueuedPrompt()
    sendNow(text)
  }, [canSend, text])
}
