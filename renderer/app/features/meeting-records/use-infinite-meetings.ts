import { focusManager, hashKey, queryOptions, useIsFetching, useQueries, useQueryClient, type QueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import {
  allOf,
  anyOf,
  fieldFilter,
  standardObject,
  type ListAnswer,
  type ListFilter,
  type ListRequest,
  type OrderedSorter
} from '#packages/list-filter/index.ts'
import { ConversationService } from '#packages/openapi-client/index.ts'
import type { ConversationGroup, MeetingEntry } from '#packages/openapi-client/operations/index.ts'

const DEFAULT_PAGE_SIZE = 25
const LIST_STALE_TIME_MS = 5 * 60_000
const LIST_GC_TIME_MS = 30 * 60_000
const DEFAULT_SORTERS: OrderedSorter[] = [{ field: { path: ['starts_at'] }, order: 'desc' }]
const RELATIONSHIPS = [
  'dca__meeting__to__invitee_contact',
  'dca__meeting__to__invitee_user',
  'dca__meeting__to__account',
  'dca__meeting__to__pipeline'
]

export interface PastMeetingListOptions {
  /** All of these hold for every meeting in the list. */
  additionalANDFilters?: ListFilter[]
  /** What the user looks for, joined by `filterLogic`. */
  userFilters?: ListFilter[]
  filterLogic?: 'all_of' | 'any_of'
  sorters?: OrderedSorter[]
}

type MeetingPage = ListAnswer<ConversationGroup>
export type MeetingPageQuery = ReturnType<typeof pastMeetingsPage>

/** The query for one page of the organisation's past meetings, counted from 1. */
export function pastMeetingsPage(options: PastMeetingListOptions, page: number) {
  return queryOptions({
    queryKey: [...listKey(options), page],
    queryFn: () => loadPage(options, page),
    staleTime: LIST_STALE_TIME_MS,
    gcTime: LIST_GC_TIME_MS,
    refetchOnMount: true
  })
}

/**
 * The organisation's past meetings, page by page. Each page is a query of its own, so that none waits for the others. On each return to
 * the list or to the window all of them are read anew: at once those that `useFreshPages` holds, then the others, one after another.
 */
export function useInfinitePastMeetings(options: PastMeetingListOptions = {}) {
  const client = useQueryClient()
  const queryKey = listKey(options)
  const readAnew = useReadingOnReturn(options)
  const { pages, error } = useQueries({
    // An empty list has no meeting on screen that would hold its page.
    queries: [...knownPages(client, options)].map((page) => ({ ...pastMeetingsPage(options, page), enabled: page === 1 })),
    combine: (results) => ({
      pages: results.flatMap(({ data }) => data ?? []),
      error: results.find((result) => result.error)?.error ?? null
    })
  })

  // Another list's meetings stay on screen until the first of this one have come.
  const [shownPages, setShownPages] = useState(pages)
  const isWaiting = pages.length === 0 && !error
  if (!isWaiting && pages !== shownPages) setShownPages(pages)

  const pageNumbers = useMemo(
    () => new Map(pages.flatMap(({ list_data }, index) => list_data.map(({ primary_meeting }) => [primary_meeting.data.id, index + 1]))),
    [pages]
  )
  return {
    pages: isWaiting ? shownPages : pages,
    isLoading: isWaiting && shownPages.length === 0,
    isFetching: useIsFetching({ queryKey }) > 0,
    error,
    refetch: readAnew,
    hasNextPage: pages.length > 0 && hasMore(pages.at(-1)!, pages.length),
    isFetchingNextPage: useIsFetching({ queryKey: pastMeetingsPage(options, pages.length + 1).queryKey }) > 0,
    fetchNextPage: async () => {
      const last = pastMeetingsPage(options, [...knownPages(client, options)].at(-1)!)
      if (!client.getQueryData(last.queryKey)) await client.prefetchQuery(last)
    },
    /** The queries that these meetings came with. */
    pagesOf: (meetings: MeetingEntry[]): MeetingPageQuery[] => {
      const numbers = new Set(meetings.flatMap(({ data }) => pageNumbers.get(data.id) ?? []))
      return [...numbers].map((page) => pastMeetingsPage(options, page))
    }
  }
}

/** Reads the loaded pages anew, for as long as the list is shown. Answers with a function that begins again. */
function useReadingOnReturn(options: PastMeetingListOptions): () => void {
  const client = useQueryClient()
  const queryKey = listKey(options)
  const readAnew = useEffectEvent(async (leaving: AbortSignal) => {
    await client.invalidateQueries({ queryKey }, { cancelRefetch: false })
    for (const page of knownPages(client, options)) {
      const query = pastMeetingsPage(options, page)
      const wasAskedFor = client.getQueryCache().find(query)?.isFetched()
      if (leaving.aborted || !wasAskedFor) return
      // Only what is still out of date leads to a request.
      await client.fetchQuery(query)
    }
  })

  const [returnCount, setReturnCount] = useState(0)
  const comeBack = () => setReturnCount((count) => count + 1)
  useEffect(() => focusManager.subscribe((isFocused) => isFocused && comeBack()), [])
  const listId = hashKey(queryKey)
  useEffect(() => {
    const leaving = new AbortController()
    // The list shows the failure.
    readAnew(leaving.signal).catch(() => {})
    return () => leaving.abort()
  }, [listId, returnCount])
  return comeBack
}

/** Has pages read as soon as they are out of date, for as long as their meetings are on screen. */
export function useFreshPages(pages: MeetingPageQuery[]): void {
  useQueries({ queries: pages })
}

/** The meetings of the loaded pages. One that a newer meeting has pushed on to the next page counts once. */
export function meetingsOfPages(pages: MeetingPage[] = []): MeetingEntry[] {
  const meetings = pages.flatMap(({ list_data }) => list_data.map(({ primary_meeting }) => primary_meeting))
  return [...new Map(meetings.map((meeting) => [meeting.data.id, meeting])).values()]
}

/** The numbers of the pages that were read, and of the next one if there is more. */
function* knownPages(client: QueryClient, options: PastMeetingListOptions): Generator<number> {
  for (let page = 1; ; page++) {
    yield page
    const answer = client.getQueryData(pastMeetingsPage(options, page).queryKey)
    if (!answer || !hasMore(answer, page)) return
  }
}

function hasMore({ cursor }: MeetingPage, page: number): boolean {
  // An answer that names no page, or an earlier one, would lead to the same pages for ever.
  return cursor !== undefined && cursor.has_more && cursor.page_index >= page
}

function listKey({
  additionalANDFilters = [],
  userFilters = [],
  filterLogic = 'all_of',
  sorters = DEFAULT_SORTERS
}: PastMeetingListOptions) {
  return ['infiniteMeetings', 'past', additionalANDFilters, userFilters, filterLogic, sorters]
}

async function loadPage(
  { additionalANDFilters = [], userFilters = [], filterLogic, sorters = DEFAULT_SORTERS }: PastMeetingListOptions,
  page_index: number
): Promise<MeetingPage> {
  const meeting = standardObject('meeting')
  const userFilter = filterLogic === 'any_of' ? anyOf(...userFilters) : allOf(...userFilters)
  const body: ListRequest = {
    use_corvath_db: true,
    filter_spec: {
      primary_object_identifier: meeting,
      filter: allOf(...additionalANDFilters, isPast(), ...(userFilters.length > 0 ? [userFilter] : []))
    },
    sorting_spec: { primary_object_identifier: meeting, ordered_sorters: sorters },
    ordered_object_fields: RELATIONSHIPS.map((relationship_id) => ({ relationship_id, field: { path: ['id'] } })),
    cursor: { page_index, page_size: DEFAULT_PAGE_SIZE }
  }
  const { data, response } = await ConversationService.listConversationsGroupedApiV1ConversationsListGroupedPost({
    body,
    throwOnError: true
  })
  if (response.status !== 200) throw new Error(`API request failed with status ${response.status}`)
  return data
}

/** A meeting is past when it has ended, or should have. */
function isPast(): ListFilter {
  return anyOf(fieldFilter('ended_at', 'NBLANK'), fieldFilter('ends_at', 'LT', new Date().toISOString()))
}
