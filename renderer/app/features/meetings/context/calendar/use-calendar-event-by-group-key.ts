/*
 * Finds the one calendar event that a meeting refers to. The key is read from the meeting's
 * reference, and the hook asks the server for the event with that key. The query key's prefix is
 * exported so that linking and unlinking can mark these lookups stale.
 */
import { useQuery } from '@tanstack/react-query'
import { fieldFilter } from '#packages/list-filter/index.ts'
import type { CalendarEvent, Meeting } from '#packages/openapi-client/operations/index.ts'
import { CALENDAR_QUERY_OPTIONS, listCalendarEvents } from './list-calendar-events.ts'

export const CALENDAR_EVENT_BY_GROUP_KEY = 'calendarEventByGroupKey'

/**
 * The data is also undefined while loading and after a failure, so a missing event doesn't prove
 * that there is none.
 */
export interface CalendarEventLookup {
  data: CalendarEvent | undefined
  isLoading: boolean
}

/** The key by which a meeting names its calendar event, if it has one. */
export function calendarGroupKeyOf(meeting: Meeting | undefined): string | undefined {
  return (meeting?.reference_id_type === 'user_calendar_event' && meeting.reference_id) || undefined
}

/** The user's own copy of a calendar event. */
export function useCalendarEventByGroupKey(
  groupKey: string | null | undefined,
  { enabled = true, refetchOnMount }: { enabled?: boolean; refetchOnMount?: boolean } = {}
): CalendarEventLookup {
  // Without a group key the query is disabled and isLoading is false, so callers don't wait for an
  // event that nobody looks up.
  const { data, isLoading } = useQuery({
    queryKey: [CALENDAR_EVENT_BY_GROUP_KEY, groupKey],
    // Only the first entry is read below, so a page of one is enough.
    queryFn: () => listCalendarEvents(fieldFilter('group_key', 'EQ', groupKey), { cursor: { page_index: 1, page_size: 1 } }),
    enabled: enabled && Boolean(groupKey),
    ...CALENDAR_QUERY_OPTIONS,
    ...(refetchOnMount !== undefined && { refetchOnMount })
  })
  return { data: data?.list_data[0]?.data, isLoading }
}
