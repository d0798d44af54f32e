import { standardObject, type ListFilter, type ListRequest } from '#packages/list-filter/index.ts'
import { CalendarService } from '#packages/openapi-client/index.ts'

export const CALENDAR_EVENT = standardObject('user_calendar_event')

/** How long searches and lookups of calendar events are kept. */
export const CALENDAR_QUERY_OPTIONS = { staleTime: 5 * 60_000, gcTime: 10 * 60_000, refetchOnWindowFocus: false }

/** One page of the user's calendar events. */
export async function listCalendarEvents(filter: ListFilter, request: ListRequest) {
  const { data } = await CalendarService.listCalendarEventsV2ApiV1ActivitiesCalendarsListEventsV2Post({
    body: { use_corvath_db: true, filter_spec: { primary_object_identifier: CALENDAR_EVENT, filter }, ...request }
  })
  return data
}
