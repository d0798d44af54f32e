/*
 * Lists chats for the dock, with a button for a new one. In a meeting's scope it joins the fetched
 * chats with the threads that the index store has for that meeting, and can load more. In any
 * other scope it shows just the newest few. A failure is drawn below the rows, not in their place,
 * so chats that are known stay in reach.
 */
import type { DockScope } from '../../dock-state/dock-store.ts'
import { useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { ConversationSpinner } from '../instance/load-states.tsx'
import { newestFirst } from '../lists/chat-dates.ts'
import { ChatHistoryLoadMore } from '../lists/chat-history-load-more.tsx'
import { mergeMeetingScopedChats } from '../lists/chat-list-entries.ts'
import { ChatRows } from '../lists/chat-rows.tsx'
import { openListedChat } from '../lists/open-chat.ts'
import { useChatList } from '../lists/use-chat-list.ts'
import { LoadFailure } from '../surface/load-failure.tsx'
import { NewChatButton } from './new-chat-button.tsx'

/**
 * Holds outside a meeting only: of twelve chats the newest eight are drawn, and there is no way to
 * load more here.
 */
const RECENT_CHAT_LIMIT = 8

/** The latest chats, or all those of one meeting. */
export function ScopedRecentChatsMenu({ scope }: { scope: DockScope }) {
  const meetingId = scope.kind === 'meeting' ? scope.meetingId : undefined
  const list = useChatList(meetingId)
  // The fallback to an empty array waits until the next statement. Made inside the selector, it
  // would be a new value at each call and keep the component rendering.
  const threads = useMeetingChatIndexStore(({ meetings }) => meetings[meetingId ?? '']?.threads)
  const chats = meetingId
    ? mergeMeetingScopedChats(list.chats, meetingId, threads ?? []).map(({ data }) => data)
    : newestFirst(list.chats.map(({ data }) => data)).slice(0, RECENT_CHAT_LIMIT)
  // The spinner and the empty text need this, the failure does not. The empty text also waits
  // until the list has neither failed nor is loading.
  const isEmpty = chats.length === 0
  return (
    <div className="flex max-h-[min(60vh,480px)] min-h-40 flex-col text-table-cell">
      <div className="flex items-center justify-between border-b py-2 pr-2 pl-3">
        <div>
          <h3 className="font-medium">{meetingId ? 'Meeting chats' : 'Recent chats'}</h3>
          {meetingId && <p className="text-caption text-secondary">Only chats from this meeting</p>}
        </div>
        <NewChatButton scope={scope} />
      </div>
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto p-1">
        <ChatRows chats={chats} onSelect={(chatId, title) => openListedChat(chatId, title, meetingId)} />
        {meetingId && <ChatHistoryLoadMore list={list} />}
        {list.isError && <LoadFailure text="Couldn't load your chats" retry={list.refetch} />}
        {isEmpty && list.isLoading && <ConversationSpinner />}
        {isEmpty && !list.isLoading && !list.isError && (
          <p className="m-auto text-secondary">{meetingId ? 'No chats for this meeting yet' : 'No conversations yet'}</p>
        )}
      </div>
    </div>
  )
}
