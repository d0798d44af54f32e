/*
 * Sits below a paged list as the mark whose coming into view loads the next page, and shows a
 * spinner meanwhile.
 */
import { LoaderCircle } from 'lucide-react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useListEnd } from '../../../base/lists/use-list-end.ts'
import type { useChatList } from './use-chat-list.ts'

/** Ends a list that has more pages, and asks for the next when it comes into view. */
export function ChatHistoryLoadMore({ list }: { list: ReturnType<typeof useChatList> }) {
  const { chats, hasNextPage, isFetchingNextPage, isError, fetchNextPage } = list
  // Not ready during a fetch or after an error, so one page is asked for at a time.
  const end = useListEnd({
    isReady: hasNextPage && !isFetchingNextPage && !isError,
    loadedCount: chats.length,
    onReached: () => detach(fetchNextPage(), 'load more chats')
  })
  // Must stay below the hook, which React needs in each drawing.
  if (!hasNextPage) return null
  return (
    <div ref={end} className="flex h-7 shrink-0 items-center justify-center">
      {isFetchingNextPage && <LoaderCircle role="status" aria-label="Loading" className="size-3.5 animate-spin text-secondary" />}
    </div>
  )
}
