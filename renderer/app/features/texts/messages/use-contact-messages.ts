/*
 * Reads a contact's messages page by page through the desktop bridge and merges the pages into one
 * for the caller. It also listens for changes and marks the watched contact's query stale when one
 * concerns it. The query key ends in the contact id, so each contact has its own pages.
 */
import { skipToken, useInfiniteQuery, useQueryClient, type QueryClient } from '@tanstack/react-query'
import { useEffect, useMemo } from 'react'
import type { ContactMessagesPage } from '#shared/texts/conversations.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { CONTACT_MESSAGES_QUERY_KEY, markStale } from '../query-keys.ts'

/** The texts with a contact that the backend holds, the newest page first. */
export function useContactMessages(contactId: string | null) {
  const queryClient = useQueryClient()
  // Without a contact id, skipToken keeps the query from running.
  const query = useInfiniteQuery({
    queryKey: [...CONTACT_MESSAGES_QUERY_KEY, contactId],
    queryFn: contactId
      ? ({ pageParam }: { pageParam: string | null }) => window.desktopBridge.imessage.getContactMessages(contactId, pageParam)
      : skipToken,
    initialPageParam: null as string | null,
    // A null cursor tells the query that there are no more pages.
    getNextPageParam: ({ nextCursor }) => nextCursor,
    staleTime: 0
  })
  // Returns what the subscription returns as the cleanup, so a change of contact doesn't leave the
  // old listener behind.
  useEffect(
    () => window.desktopBridge.imessage.onContactMessagesChanged((changed) => invalidateContactMessages(queryClient, changed, contactId)),
    [queryClient, contactId]
  )
  return {
    data: useMemo(() => mergeContactMessagePages(query.data?.pages ?? []), [query.data]),
    isLoading: query.isLoading,
    isError: query.isError && !query.isFetchNextPageError,
    hasNextPage: query.hasNextPage,
    isFetchingNextPage: query.isFetchingNextPage,
    isNextPageError: query.isFetchNextPageError,
    fetchNextPage: () => detach(query.fetchNextPage(), 'load earlier messages')
  }
}

/** A change of nobody in particular may concern anybody. */
function invalidateContactMessages(queryClient: QueryClient, changedContactId: string | null, watchedContactId: string | null): void {
  if (watchedContactId && (changedContactId === null || changedContactId === watchedContactId))
    markStale(queryClient, [...CONTACT_MESSAGES_QUERY_KEY, watchedContactId])
}

/**
 * Total and cursor come from the last page, the oldest loaded. No pages give undefined, which
 * callers can tell from a page without messages.
 */
function mergeContactMessagePages(pages: ContactMessagesPage[]): ContactMessagesPage | undefined {
  const last = pages.at(-1)
  return last && { ...last, messages: pages.flatMap(({ messages }) => messages) }
}
