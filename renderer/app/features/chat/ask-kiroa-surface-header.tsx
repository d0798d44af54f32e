/*
 * Draws the controls above a chat in one of two layouts. On the full page, history and new chat
 * are placed in the slot of the window's top bar; in the dock they form a row of their own, with a
 * scope label at the left and an expand button at the right. Both layouts use the same history
 * popover, whose open state lives in a store and not in the component. Expanding writes two stores
 * and then navigates, so the full page finds the chat and its origin already set.
 */
import { useLocation, useNavigate } from '@tanstack/react-router'
import { Clock, Maximize2, SquarePen } from 'lucide-react'
import { lazy, Suspense } from 'react'
import { cn, IconButton, Popover, PopoverContent, PopoverTrigger } from '#packages/ui/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { TopBarRight } from '../../base/top-bar/top-bar-slots.tsx'
import { useAskKiroaPanelStore } from '../chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../chat-state/chat-instances.ts'
import { useDockStore, type DockScope } from '../dock-state/dock-store.ts'
import { FAST_MEETING_QA_AGENT } from '../chat-state/stored-meeting-chat-index.ts'
import { NewChatButton } from './history/new-chat-button.tsx'
import { startNewChat } from './lists/open-chat.ts'
import { FastMeetingQAChatScopeLabel } from './quick-questions/fast-meeting-qa-chat-scope-label.tsx'

/**
 * React's lazy wants a module with a default export, so the named export is wrapped in one. The
 * code loads when the popover first draws it.
 */
const ChatHistoryPanel = lazy(async () => ({ default: (await import('./history/chat-history-panel.tsx')).ChatHistoryPanel }))
const ScopedRecentChatsMenu = lazy(async () => ({
  default: (await import('./history/scoped-recent-chats-menu.tsx')).ScopedRecentChatsMenu
}))

/** The header over the chat, with its history. On the full page its controls stand in the window's top bar. */
export function AskKiroaSurfaceHeader({ mode, scope }: { mode: 'fullPage' | 'overlay'; scope: DockScope }) {
  if (mode === 'overlay') return <DockHeader scope={scope} />
  return (
    <TopBarRight>
      <HistoryControl isFullPage scope={scope} />
      <NewChatButton scope={scope} />
    </TopBarRight>
  )
}

function DockHeader({ scope }: { scope: DockScope }) {
  // The selector yields a boolean, so this header redraws when the answer flips and not on other
  // changes to the chats. Without an active instance the comparison is false and the label stays
  // away.
  const isQuick = useChatInstanceStore((chats) => selectActiveInstance(chats)?.agent === FAST_MEETING_QA_AGENT)
  const originPath = useLocation({ select: ({ pathname }) => pathname })
  const navigate = useNavigate()
  // originPath was taken at render, so it names the page on which the dock stood. It must be
  // stored before the navigation, which makes another path current.
  const expand = () => {
    useDockStore.getState().maximizeChat(scope)
    useAskKiroaPanelStore.getState().rememberChatOrigin({ scope, originPath })
    detach(navigate({ to: '/conversations' }), 'expand the chat')
  }
  return (
    <div className="flex shrink-0 items-center gap-0.5 py-1.5 pr-2 pl-4">
      <div className="min-w-0 flex-1">{isQuick && <FastMeetingQAChatScopeLabel />}</div>
      <HistoryControl isFullPage={false} scope={scope} />
      <IconButton icon={SquarePen} variant="ghost" size="md" tooltip="New chat" onClick={() => startNewChat(scope)} />
      <IconButton icon={Maximize2} variant="ghost" size="md" tooltip="Expand" onClick={expand} />
    </div>
  )
}

/**
 * The trigger's tooltip and the popover's label follow isFullPage, while the content follows
 * showsAll. Escape in an element marked data-takes-escape leaves the popover open, so that element
 * can use the key itself.
 */
function HistoryControl({ isFullPage, scope }: { isFullPage: boolean; scope: DockScope }) {
  const { isHistoryOpen, setHistoryOpen } = useAskKiroaPanelStore()
  // A full page with a narrower scope still gets the short menu of that scope, in the smaller
  // size.
  const showsAll = isFullPage && scope.kind === 'global'
  return (
    <Popover open={isHistoryOpen} onOpenChange={setHistoryOpen}>
      <PopoverTrigger asChild>
        <IconButton icon={Clock} variant="ghost" size="md" tooltip={isFullPage ? 'History' : 'Recent chats'} />
      </PopoverTrigger>
      <PopoverContent
        align="end"
        sideOffset={8}
        aria-label={isFullPage ? 'Chat history' : 'Recent chats'}
        className={cn('overflow-hidden p-0', showsAll ? 'h-[min(70vh,600px)] w-96' : 'w-80')}
        onEscapeKeyDown={(event) => (event.target as Element).matches('[data-takes-escape]') && event.preventDefault()}
      >
        <Suspense>{showsAll ? <ChatHistoryPanel /> : <ScopedRecentChatsMenu scope={scope} />}</Suspense>
      </PopoverContent>
    </Popover>
  )
}
