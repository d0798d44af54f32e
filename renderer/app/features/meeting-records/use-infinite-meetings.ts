import { keepPreviousData, useInfiniteQuery } from '@tanstack/react-query'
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
  enabled?: boolean
  /** With `true`, a list that is shown again is read anew only when it is no longer fresh. */
  refetchOnMount?: 'always' | true
}

type MeetingPage = ListAnswer<ConversationGroup>

/** The organisation's past meetings, page by page. */
export function useInfinitePastMeetings(options: PastMeetingListOptions = {}) {
  return useInfiniteMeetings({ ...options, timeFilter: 'past' })
}

/** The meetings of the loaded pages. One that a newer meeting has pushed on to the next page counts once. */
export function meetingsOfPages(pages: MeetingPage[] = []): MeetingEntry[] {
  const meetings = pages.flatMap(({ list_data }) => list_data.map(({ primary_meeting }) => primary_meeting))
  return [...new Map(meetings.map((meeting) => [meeting.data.id, meeting])).values()]
}

function useInfiniteMeetings({ enabled = true, refetchOnMount = 'always', ...options }: PastMeetingListOptions & { timeFilter: 'past' }) {
  const { timeFilter, additionalANDFilters = [], userFilters = [], filterLogic = 'all_of', sorters = DEFAULT_SORTERS } = options
  const query = { additionalANDFilters, userFilters, filterLogic, sorters }
  return useInfiniteQuery({
    queryKey: ['infiniteMeetings', timeFilter, additionalANDFilters, userFilters, filterLogic, sorters],
    queryFn: ({ pageParam }) => loadPage(query, pageParam),
    initialPageParam: 1,
    getNextPageParam: pageAfter,
    staleTime: LIST_STALE_TIME_MS,
    gcTime: LIST_GC_TIME_MS,
    placeholderData: keepPreviousData,
    refetchOnWindowFocus: refetchOnMount,
    refetchOnMount,
    enabled
  })
}

function pageAfter({ cursor }: MeetingPage, _pages: MeetingPage[], index: number): number | undefined {
  // An answer that names no page, or an earlier one, would lead to the same pages for ever.
  return cursor?.has_more && cursor.page_index >= index ? cursor.page_index + 1 : undefined
}

type MeetingQuery = Required<Pick<PastMeetingListOptions, 'additionalANDFilters' | 'userFilters' | 'filterLogic' | 'sorters'>>

async function loadPage(
  { additionalANDFilters, userFilters, filterLogic, sorters }: MeetingQuery,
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
