/*
 * Gathers the events that the calendar picker offers, in the order in which they start. The server
 * filters by user and start time, while the search text is matched in memory. A second lookup
 * fetches the meetings that the loaded events are linked to, and the hook reports loading until
 * both have answered.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import dayjs from 'dayjs'
import { useState } from 'react'
import { allOf, fieldFilter } from '#packages/list-filter/index.ts'
import { useCurrentUser } from '../../../../base/session/session-provider.tsx'
import { useMeetingsWithRelationsByIds } from '../../../meeting-records/use-meetings-with-relations-by-ids.ts'
import { CALENDAR_EVENT, CALENDAR_QUERY_OPTIONS, listCalendarEvents } from './list-calendar-events.ts'

const PAGE_SIZE = 25
const LOOK_BACK_HOURS = 2

/** The user's calendar events from shortly before a meeting on, page by page. The search text sifts those that are loaded. */
export function useCalendarEventSearch({ meetingStartsAt, enabled = true }: { meetingStartsAt?: string | null; enabled?: boolean }) {
  const userId = useCurrentUser().id
  const [searchQuery, setSearchQuery] = useState('')
  // A meeting at 12:00 UTC gives 10:00 UTC. Without a start time this is undefined, which keeps
  // the query disabled.
  const from = meetingStartsAt ? dayjs(meetingStartsAt).subtract(LOOK_BACK_HOURS, 'hour').toISOString() : undefined
  // The search text is not part of the query key, so typing causes no request for events.
  const { data, isLoading, fetchNextPage, hasNextPage, isFetchingNextPage } = useInfiniteQuery({
    queryKey: ['calendarEventSearch', userId, from],
    queryFn: ({ pageParam }) =>
      listCalendarEvents(allOf(fieldFilter('user_id', 'EQ', userId), fieldFilter('starts_at', 'GTE', from)), {
        sorting_spec: { primary_object_identifier: CALENDAR_EVENT, ordered_sorters: [{ field: { path: ['starts_at'] }, order: 'asc' }] },
        ordered_object_fields: [{ relationship_id: 'user_calendar_event__to__meeting', field: { path: ['id'] } }],
        cursor: { page_index: pageParam, page_size: PAGE_SIZE }
      }),
    initialPageParam: 1,
    // Pages count from 1, so page 1 with has_more leads to page 2. Undefined ends the paging and
    // makes hasNextPage false.
    getNextPageParam: ({ cursor }) => (cursor?.has_more ? cursor.page_index + 1 : undefined),
    enabled: enabled && Boolean(userId && from),
    ...CALENDAR_QUERY_OPTIONS
  })

  const loaded = data?.pages.flatMap((page) => page.list_data.map((entry) => entry.data)) ?? []
  // Events without a meeting flatten to nothing, and the Set asks only once for a meeting that
  // several events share.
  const linked = useMeetingsWithRelationsByIds([...new Set(loaded.flatMap((event) => event.meeting_id || []))])
  // Matching ignores case. Events without a title drop out as soon as there is text to search for.
  const events = searchQuery.trim() ? loaded.filter(({ title }) => title?.toLowerCase().includes(searchQuery.toLowerCase())) : loaded

  return {
    events,
    linkedMeetingsById: linked.byId,
    isLoading: isLoading || linked.isLoading,
    searchQuery,
    setSearchQuery,
    fetchNextPage,
    hasNextPage,
    isFetchingNextPage
  }
}
