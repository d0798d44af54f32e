import { newestFirst } from './chat-dates.ts'
import { useChatList, useStarredChats } from './use-chat-list.ts'

/** The pinned chats are asked for apart, as they may lie beyond the pages that are loaded. */
export function usePinnedAndOtherChats() {
  const list = useChatList()
  const { data: starred = [], isLoading, isSuccess } = useStarredChats()
  const rest = newestFirst(list.chats.map(({ data }) => data)).filter(({ id }) => !starred.some((chat) => chat.id === id))
  return {
    list,
    pinned: [...starred, ...rest.filter((chat) => chat.starred)],
    unpinned: rest.filter((chat) => !chat.starred),
    isLoading: list.isLoading || isLoading,
    isSuccess: list.isSuccess && isSuccess
  }
}
