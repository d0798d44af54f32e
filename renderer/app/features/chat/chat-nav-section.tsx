/*
 * Draws the chat part of the sidebar: a button that opens the global chat, and below it a list of
 * chats that is loaded separately. Both ways in choose the chat in its store first and then call
 * `show`, which opens the panel in the global dock scope and tells the parent through
 * `onNavigate`.
 */
import { useLocation } from '@tanstack/react-router'
import { MessageCircle } from 'lucide-react'
import { lazy, Suspense, useCallback } from 'react'
import { cn } from '#packages/ui/index.ts'
import { SIDEBAR_ROW } from '../../base/navigation/sidebar-row.ts'
import { useAskKiroaPanelStore } from '../chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../chat-state/chat-instance-store.ts'
import { DOCK_KEEP_OPEN_PROPS } from '../dock-state/dock-keep-open.ts'
import { GLOBAL_DOCK_SCOPE } from '../dock-state/dock-store.ts'
import { openListedChat } from './lists/open-chat.ts'
import { roomForChats } from './lists/room-for-chats.ts'

/**
 * `lazy` wants a default export, hence the wrapping. It has to stay outside the component: made
 * during a render, it would be a new component each time and lose its state.
 */
const SidebarChats = lazy(async () => ({ default: (await import('./lists/sidebar-chats.tsx')).SidebarChats }))

/** The latest chats, in the sidebar. */
export function ChatNavSection({ onNavigate }: { onNavigate?: (() => void) | undefined }) {
  // Selects the pathname alone, so a change of only the search or hash does not draw the section
  // again.
  const originPath = useLocation({ select: ({ pathname }) => pathname })
  const show = useCallback(() => {
    useAskKiroaPanelStore.getState().open({ scope: GLOBAL_DOCK_SCOPE, originPath })
    onNavigate?.()
  }, [originPath, onNavigate])
  const select = useCallback(
    (chatId: string, title: string | null | undefined) => {
      openListedChat(chatId, title)
      show()
    },
    [show]
  )
  const openLatest = () => {
    useChatInstanceStore.getState().openGlobalChat()
    show()
  }
  return (
    <section aria-label="Chat navigation" {...DOCK_KEEP_OPEN_PROPS} className="flex min-h-0 flex-col gap-px">
      <button
        type="button"
        aria-label="Open Chat"
        data-active={false}
        className={cn(SIDEBAR_ROW, 'h-8 shrink-0 font-medium')}
        onClick={openLatest}
      >
        <MessageCircle aria-hidden />
        Chat
      </button>
      <Suspense fallback={<div style={{ height: roomForChats() }} />}>
        <SidebarChats onSelect={select} />
      </Suspense>
    </section>
  )
}
