import { useInfiniteQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { CONVERSATION_PAGE_SIZE, type ConversationPage, type EligibleConversation } from '#shared/texts/conversations.ts'
import { ELIGIBLE_CONVERSATIONS_QUERY_KEY } from '../query-keys.ts'

/** The one-to-one conversations of this Mac, the latest first, a page at a time. */
export function useEligibleConversations({ enabled }: { enabled: boolean }) {
  const { data, isFetching, isError, hasNextPage, isFetchingNextPage, fetchNextPage, refetch } = useInfiniteQuery({
    queryKey: ELIGIBLE_CONVERSATIONS_QUERY_KEY,
    queryFn: ({ pageParam }) =>
      window.desktopBridge.imessage.listEligibleConversations({ offset: pageParam, limit: CONVERSATION_PAGE_SIZE }),
    initialPageParam: 0,
    getNextPageParam: (_last, pages) => nextConversationOffset(pages),
    enabled,
    staleTime: 0,
    refetchOnWindowFocus: false
  })
  const conversations = useMemo(() => withoutRepeats(listedOn(data?.pages)), [data])

  async function loadMore(): Promise<void> {
    if (!hasNextPage || isFetchingNextPage) return
    const listed = listedOn((await fetchNextPage()).data?.pages)
    // A chat that comes twice was pushed down by one that rose to the top meanwhile, and that one is on no page yet.
    if (withoutRepeats(listed).length < listed.length) await refetch()
  }

  return {
    firstPage: data?.pages[0],
    conversations,
    isFetching,
    isError,
    refetch,
    hasMore: hasNextPage,
    isLoadingMore: isFetchingNextPage,
    loadMore
  }
}

export function nextConversationOffset(pages: ConversationPage[]): number | undefined {
  const last = pages.at(-1)
  return last?.ok && last.hasMore ? listedOn(pages).length : undefined
}

function listedOn(pages: ConversationPage[] = []): EligibleConversation[] {
  return pages.flatMap((page) => (page.ok ? page.conversations : []))
}

function withoutRepeats(conversations: EligibleConversation[]): EligibleConversation[] {
  return [...new Map(conversations.map((conversation) => [conversation.chatId, conversation])).values()]
}
