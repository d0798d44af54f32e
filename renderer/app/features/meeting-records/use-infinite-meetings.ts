import {
  focusManager,
  notifyManager,
  queryOptions,
  useIsFetching,
  useQueries,
  useQuery,
  useQueryClient,
  type QueryClient
} from '@tanstack/react-query'
import { useCallback, useEffect, useRef, useState } from 'react'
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
 * The organisation's past meetings, page by page. Each page has its own place in the cache, so that scrolling on waits for no other page.
 * On each return to the list or to the window all of them are read anew, for as long as the list is shown.
 */
export function useInfinitePastMeetings(options: PastMeetingListOptions = {}) {
  const client = useQueryClient()
  const queryKey = listKey(options)
  const idsInSight = useRef<ReadonlySet<string>>(new Set())
  const reading = useQuery({
    queryKey: [...queryKey, 'reading'],
    queryFn: async ({ signal }) => {
      await readAnew(client, options, idsInSight, signal)
      return null
    },
    staleTime: 0,
    refetchOnWindowFocus: false
  })
  const { refetch } = reading
  // A return while an earlier one still has pages to read begins again with those in sight.
  useEffect(() => focusManager.subscribe((isFocused) => isFocused && void refetch()), [refetch])

  const results = useQueries({
    queries: [...knownPages(client, options)].map((page) => ({ ...pastMeetingsPage(options, page), enabled: false }))
  })
  const pages = results.flatMap(({ data }) => data ?? [])
  const nextPageError = results.at(-1)!.error
  const error = reading.error ?? nextPageError

  // Another list's meetings stay on screen until the first of this one have come.
  const [shownPages, setShownPages] = useState(pages)
  const isWaiting = pages.length === 0 && !error
  const isShown = pages.length === shownPages.length && pages.every((page, index) => page === shownPages[index])
  if (!isWaiting && !isShown) setShownPages(pages)

  return {
    pages: shownPages,
    isLoading: isWaiting && shownPages.length === 0,
    isFetching: useIsFetching({ queryKey }) > 0,
    error,
    refetch: () => void refetch(),
    hasNextPage: pages.length > 0 && hasMore(pages.at(-1)!, pages.length),
    isFetchingNextPage: useIsFetching({ queryKey: pastMeetingsPage(options, pages.length + 1).queryKey }) > 0,
    isFetchNextPageError: nextPageError !== null,
    fetchNextPage: async () => {
      const last = pastMeetingsPage(options, [...knownPages(client, options)].at(-1)!)
      if (!client.getQueryData(last.queryKey)) await client.prefetchQuery(last)
    },
    /** To be told which meetings are on screen: their pages are read first. */
    setInSight: useCallback((meetings: MeetingEntry[]) => void (idsInSight.current = new Set(meetings.map(({ data }) => data.id))), [])
  }
}

/**
 * Reads the pages anew that were asked for: those in sight at once, then the others, one after another. A new meeting moves others from
 * page to page, so neighbours are shown together: else one that moves would be on neither.
 */
async function readAnew(
  client: QueryClient,
  options: PastMeetingListOptions,
  idsInSight: { current: ReadonlySet<string> },
  signal: AbortSignal
): Promise<void> {
  const keyOf = (page: number) => pastMeetingsPage(options, page).queryKey
  const isInSight = (page: number) =>
    client.getQueryData(keyOf(page))?.list_data.some(({ primary_meeting }) => idsInSight.current.has(primary_meeting.data.id)) ?? false

  let unread = [...knownPages(client, options)].filter((page) => page === 1 || client.getQueryState(keyOf(page))?.status !== 'pending')
  let answers: { page: number; answer: MeetingPage }[] = []
  while (unread.length > 0) {
    const inSight = unread.filter(isInSight)
    const next = inSight.length > 0 ? inSight : unread.slice(0, 1)
    answers.push(...(await Promise.all(next.map(async (page) => ({ page, answer: await loadPage(options, page) })))))
    signal.throwIfAborted()
    unread = unread.filter((page) => !next.includes(page))
    if (unread.length > 0 && !answers.some(({ page }) => isInSight(page))) continue
    notifyManager.batch(() => answers.forEach(({ page, answer }) => client.setQueryData(keyOf(page), answer)))
    answers = []
  }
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
