import { keepPreviousData, useInfiniteQuery } from '@tanstack/react-query'
import {
  allOf,
  anyOf,
  fieldFilter,
  standardObject,
  type ListFilter,
  type ListRequest,
  type OrderedSorter
} from '#packages/list-filter/index.ts'
import { ConversationService } from '#packages/openapi-client/index.ts'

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

export interface MeetingListOptions {
  timeFilter: 'past'
  /** All of these hold for every meeting in the list. */
  additionalANDFilters?: ListFilter[]
  /** What the user looks for, joined by `filterLogic`. */
  userFilters?: ListFilter[]
  filterLogic?: 'all_of' | 'any_of'
  sorters?: OrderedSorter[]
  enabled?: boolean
}

/** The organisation's meetings, page by page. */
export function useInfiniteMeetings({ enabled = true, ...options }: MeetingListOptions) {
  const { timeFilter, additionalANDFilters = [], userFilters = [], filterLogic = 'all_of', sorters = DEFAULT_SORTERS } = options
  const query = { additionalANDFilters, userFilters, filterLogic, sorters }
  return useInfiniteQuery({
    queryKey: ['infiniteMeetings', timeFilter, additionalANDFilters, userFilters, filterLogic, sorters],
    queryFn: ({ pageParam }) => loadPage(query, pageParam),
    initialPageParam: 1,
    getNextPageParam: ({ cursor }) => (cursor?.has_more && cursor.page_index ? cursor.page_index + 1 : undefined),
    staleTime: LIST_STALE_TIME_MS,
    gcTime: LIST_GC_TIME_MS,
    placeholderData: keepPreviousData,
    enabled
  })
}

type MeetingQuery = Required<Pick<MeetingListOptions, 'additionalANDFilters' | 'userFilters' | 'filterLogic' | 'sorters'>>

async function loadPage({ additionalANDFilters, userFilters, filterLogic, sorters }: MeetingQuery, page_index: number) {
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
