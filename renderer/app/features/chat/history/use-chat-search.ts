/*
 * Turns what is typed into one list of found chats. The trimmed text is searched at the backend
 * after a debounce, and local titles that contain it are added to the same map. The caller is told
 * that a search is going on until the words asked are the words typed and the request has ended.
 * Each settled search is then reported once.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { ChatService } from '#packages/openapi-client/index.ts'
import type { ChatSearchResult } from '#packages/openapi-client/operations/index.ts'
import { useDebouncedSearch } from '../../../base/records/use-debounced-search.ts'
import { useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { trackHistorySearched } from '../chat-events.ts'
import { mergeMeetingChats } from '../lists/chat-list-entries.ts'

/** Searches the backend's chats, and by their titles the quick questions that only this device lists. */
export function useChatSearch() {
  const { search: query, setSearch: setQuery, debouncedSearch } = useDebouncedSearch()
  const typed = query.trim()
  // An emptied box ends the search at once, without waiting for the debounce.
  const asked = typed && debouncedSearch.trim()
  const { data, isError, isPending, isFetching, refetch } = useQuery({
    queryKey: ['chat-search', asked],
    enabled: asked !== '',
    async queryFn({ signal }) {
      const { data: found } = await ChatService.searchChatsApiV1ChatSearchGet({ query: { query: asked }, signal })
      // Thrown so that a reply without data counts as a failure, not as a search that found
      // nothing.
      if (!found) throw new Error('Search failed')
      return found
    }
  })

  const meetings = useMeetingChatIndexStore((index) => index.meetings)
  // Keyed by id, so a chat that both sources find is listed once.
  const results = new Map<string, ChatSearchResult>(data?.map((result) => [result.id, result]))
  for (const { data: chat } of mergeMeetingChats([], meetings)) {
    const { id, title, last_messaged_at: timestamp } = chat
    // Without the check for asked, an empty search would match every title.
    if (asked && title?.toLowerCase().includes(asked.toLowerCase())) results.set(id, { id, title, timestamp })
  }

  const isAsking = isPending || isFetching
  const reported = useRef('')
  useEffect(() => {
    // Waits for the final count, and skips words already reported when only the count changes.
    // Emptying the box resets this, so the same words count again later.
    if (asked && (isAsking || isError || asked === reported.current)) return
    reported.current = asked
    if (asked) trackHistorySearched(results.size)
  }, [asked, isAsking, isError, results.size])

  const isSearchActive = typed !== ''
  return {
    query,
    setQuery,
    results: [...results.values()],
    isSearchActive,
    isSearching: isSearchActive && (isAsking || asked !== typed),
    isError,
    refetch
  }
}
