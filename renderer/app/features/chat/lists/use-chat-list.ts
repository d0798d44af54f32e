/*
 * Reads the chats from the backend through cached queries: page by page for the user or one
 * meeting, and at once for the pinned ones. Pages are flattened without duplicates, then joined
 * with the quick questions from the device's own index. A change to that index therefore shows
 * without a new request, while a change on the backend needs refreshChatLists.
 */
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { allOf, fieldFilter, standardObject, type ListFilter, type ListRequest } from '#packages/list-filter/index.ts'
import { ChatService, queryClient } from '#packages/openapi-client/index.ts'
import { useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { flattenChatListPages, mergeMeetingChats } from './chat-list-entries.ts'

const CHAT_OBJECT_ID = standardObject('chat')
const CHAT_LIST_PAGE_SIZE = 20
/**
 * Pinned chats are read as a single page, so this is also the most that can show as pinned.
 */
const STARRED_PAGE_SIZE = 200
const STALE_MS = 5 * 60_000

/** The user's chats, or those of one meeting, page by page. */
export function useChatList(meetingId?: string | null) {
  const { data, isLoading, isSuccess, isError, refetch, fetchNextPage, hasNextPage, isFetchingNextPage } = useInfiniteQuery({
    queryKey: meetingId ? ['chats', 'meeting', meetingId] : ['chats'],
    queryFn: ({ pageParam }) => fetchChats(buildChatListRequestBody(pageParam, meetingId)),
    initialPageParam: 1,
    getNextPageParam: getNextChatListPageParam,
    staleTime: STALE_MS
  })
  const meetings = useMeetingChatIndexStore((index) => index.meetings)
  // Keeps the same array until the pages or the index change. Quick questions of every meeting are
  // added even when meetingId is given; mergeMeetingScopedChats can narrow the result.
  const chats = useMemo(() => mergeMeetingChats(flattenChatListPages(data?.pages ?? []), meetings), [data, meetings])
  return { chats, isLoading, isSuccess, isError, refetch, fetchNextPage, hasNextPage, isFetchingNextPage }
}

/** The chats that the user has pinned. */
export function useStarredChats() {
  return useQuery({
    queryKey: ['chats', 'starred'],
    async queryFn() {
      const page = await fetchChats(chatRequest(1, STARRED_PAGE_SIZE, fieldFilter('starred', 'EQ', true)))
      return flattenChatListPages([page]).map(({ data }) => data)
    },
    staleTime: STALE_MS
  })
}

/** Reads every list of chats anew. */
export function refreshChatLists(): Promise<void> {
  // The key matches as a prefix, so it reaches the lists of single meetings and the pinned chats
  // too. A new list must also begin its key with 'chats' to be refreshed.
  return queryClient.invalidateQueries({ queryKey: ['chats'] })
}

async function fetchChats(body: ListRequest) {
  const { data, error } = await ChatService.listChatsApiV1ChatListPost({ body })
  // The client returns errors instead of throwing them, but a query fails only when its function
  // throws. A plain error body becomes the text of an Error.
  if (error) throw error instanceof Error ? error : new Error(JSON.stringify(error))
  if (!data) throw new Error('Empty chat list response')
  return data
}

function buildChatListRequestBody(page: number, meetingId?: string | null): ListRequest {
  if (!meetingId) return chatRequest(page, CHAT_LIST_PAGE_SIZE)
  // Both conditions are needed, as the id alone does not say that it belongs to a meeting.
  const ofMeeting = allOf(fieldFilter('origin_resource_type', 'EQ', 'meeting'), fieldFilter('origin_resource_id', 'EQ', meetingId))
  return chatRequest(page, CHAT_LIST_PAGE_SIZE, ofMeeting)
}

function chatRequest(page_index: number, page_size: number, filter?: ListFilter): ListRequest {
  return {
    ...(filter && { filter_spec: { primary_object_identifier: CHAT_OBJECT_ID, filter } }),
    // The only order for which the backend has an index.
    sorting_spec: {
      primary_object_identifier: CHAT_OBJECT_ID,
      ordered_sorters: [{ field: { path: ['last_messaged_at'] }, order: 'desc' }]
    },
    cursor: { page_index, page_size }
  }
}

/**
 * Pages count from 1: page 1 of 2 gives 2, and page 2 of 2 gives undefined, which makes
 * hasNextPage false. A reply without a cursor counts as the only page.
 */
function getNextChatListPageParam({ cursor }: Awaited<ReturnType<typeof fetchChats>>): number | undefined {
  const page = cursor?.page_index ?? 1
  return page < (cursor?.total_page_number ?? 1) ? page + 1 : undefined
}
