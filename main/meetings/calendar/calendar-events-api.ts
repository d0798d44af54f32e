import {
  allOf,
  fieldFilter,
  standardObject,
  type FilterSpec,
  type ListAnswer,
  type ListRequest,
  type RelatedObjectField
} from '#packages/list-filter/index.ts'
import type { CalendarEventEntry } from '#packages/openapi-client/operations/index.ts'
import { logger } from '../../core/log/logger.ts'
import { fetchDesktopApi } from '../../core/session/fetch-desktop-api.ts'

export const CALENDAR_EVENT = standardObject('user_calendar_event')
/** Leads from an event to the meeting that was made from it. */
export const MEETING_RELATIONSHIP = 'user_calendar_event__to__meeting'

const log = logger.child({ service: 'CalendarEvents' })

export class CalendarEventsApiError extends Error {
  readonly status: number

  constructor(status: number) {
    super(`Calendar events API request failed: ${status}`)
    this.name = 'CalendarEventsApiError'
    this.status = status
  }
}

/** Asks the backend for calendar events in the name of the signed-in user. */
export async function fetchCalendarEventsApi(
  request: Pick<ListRequest, 'sorting_spec' | 'ordered_object_fields' | 'cursor'> & { filter_spec: FilterSpec }
): Promise<ListAnswer<CalendarEventEntry>> {
  const reply = await fetchDesktopApi('activities/calendars/_list_events_v2', {
    category: 'calendar',
    method: 'POST',
    body: { use_corvath_db: true, ...request } satisfies ListRequest
  })
  if (!reply.ok) throw new CalendarEventsApiError(reply.status)
  const answer = (await reply.json()) as Partial<ListAnswer<CalendarEventEntry>>
  const list_data = answer.list_data ?? []
  log.debug('Calendar events API response:', list_data.length)
  return { list_data }
}

/** The user's events that go on at some time between the two, given in milliseconds since the epoch. */
export function eventsBetween(userId: string, from: number, to: number): FilterSpec {
  return {
    primary_object_identifier: CALENDAR_EVENT,
    filter: allOf(
      fieldFilter('ends_at', 'GT', new Date(from).toISOString()),
      fieldFilter('starts_at', 'LTE', new Date(to).toISOString()),
      fieldFilter('user_id', 'EQ', userId)
    )
  }
}

/** Asks for a field of the meeting that was made from each event. */
export function meetingField(name: string): RelatedObjectField {
  return { relationship_id: MEETING_RELATIONSHIP, field: { path: [name] } }
}
