/*
 * Shows the user's chats under a search box. While the box holds more than blanks, the search
 * results take the place of the list; otherwise the chats come in groups, the pinned ones first
 * and the rest by date. The panel owns the search state, so the input and the results work from
 * the same query. Rows of both views go through one handler, which reports the choice and then
 * opens the chat.
 */
import { Search, X } from 'lucide-react'
import type { Chat } from '#packages/openapi-client/operations/index.ts'
import { IconButton, Input, isComposing, Tabs, TabsContent, TabsList, TabsTrigger } from '#packages/ui/index.ts'
import { trackChatSelected } from '../chat-events.ts'
import { ConversationSpinner } from '../instance/load-states.tsx'
import { formatChatDateForGroup, getChatTimestamp, GROUP_ORDER, inferDateGroup, newestFirst } from '../lists/chat-dates.ts'
import { ChatHistoryLoadMore } from '../lists/chat-history-load-more.tsx'
import { ChatRows } from '../lists/chat-rows.tsx'
import { openListedChat } from '../lists/open-chat.ts'
import { usePinnedAndOtherChats } from '../lists/use-pinned-and-other-chats.ts'
import { LoadFailure } from '../surface/load-failure.tsx'
import { SearchResults } from './search-results.tsx'
import { useChatSearch } from './use-chat-search.ts'

/** All of the user's chats by day, under a search. */
export function ChatHistoryPanel() {
  // The input and its clear button go by the raw query, the choice of view by the trimmed one.
  // After two spaces the clear button is there, but the chats by date stay.
  const search = useChatSearch()
  // Shared by the button and the Escape key. An Escape that belongs to an input method's
  // composition does not get here.
  const clearSearch = () => search.setQuery('')
  return (
    <Tabs value="chats" className="flex h-full flex-col">
      <div className="relative p-3 pb-1">
        <Input
          autoFocus
          data-takes-escape={search.query ? true : undefined}
          placeholder="Search chats..."
          aria-label="Search chats"
          prefixIcon={<Search aria-hidden className="size-4" />}
          className="pr-8"
          value={search.query}
          onChange={({ target }) => search.setQuery(target.value)}
          onKeyDown={(event) => event.key === 'Escape' && !isComposing(event) && clearSearch()}
        />
        {search.query && (
          <IconButton
            icon={X}
            variant="ghost"
            size="sm"
            aria-label="Clear search"
            className="absolute top-4 right-4"
            onClick={clearSearch}
          />
        )}
      </div>
      <TabsList variant="underlined" className="shrink-0 px-4">
        <TabsTrigger variant="underlined" value="chats">
          Chats
        </TabsTrigger>
      </TabsList>
      <TabsContent value="chats" className="mt-0 flex min-h-0 flex-1 flex-col overflow-y-auto px-2 pb-2">
        {search.isSearchActive ? <SearchResults search={search} onSelect={select} /> : <ChatsByDate />}
      </TabsContent>
    </Tabs>
  )
}

function ChatsByDate() {
  const { list, pinned, unpinned } = usePinnedAndOtherChats()
  if (list.isLoading) return <ConversationSpinner />
  if (list.isError) return <LoadFailure text="Couldn't load your chats" retry={list.refetch} />
  // Loading and failure are ruled out above, so a list that is unknown is not called empty. A
  // single pinned chat is enough to draw the groups.
  if (pinned.length + unpinned.length === 0) return <p className="m-auto text-table-cell text-secondary">No conversations yet</p>
  // The order of the headings is that of GROUP_ORDER. Within a date group the chats keep the order
  // the hook gave them, as only the pinned ones are sorted here.
  return (
    <>
      <ChatHistoryGroup groupName="Pinned" chats={newestFirst(pinned)} />
      {GROUP_ORDER.map((group) => (
        <ChatHistoryGroup
          key={group}
          groupName={group}
          chats={unpinned.filter((chat) => inferDateGroup(getChatTimestamp(chat)) === group)}
        />
      ))}
      <ChatHistoryLoadMore list={list} />
    </>
  )
}

function ChatHistoryGroup({ groupName, chats }: { groupName: string; chats: Chat[] }) {
  // A group without chats has no heading, so the caller can pass every group without checking it.
  if (chats.length === 0) return null
  return (
    <section aria-label={groupName}>
      <div className="sticky top-0 z-1 -mx-2 [container-type:scroll-state]">
        <h3 className="bg-overlay px-4 pt-2.5 pb-1.5 text-caption font-medium text-secondary [@container_scroll-state(stuck:top)]:shadow-xs">
          {groupName}
        </h3>
      </div>
      <ChatRows chats={chats} formatDate={formatChatDateForGroup} onSelect={select} />
    </section>
  )
}

/**
 * Stands outside the components, so its identity is the same at each render.
 */
function select(chatId: string, title: string | null | undefined): void {
  trackChatSelected({ chat_id: chatId })
  openListedChat(chatId, title)
}
