/*
 * Loads the user's calendar events, joins them with their meeting records and builds the display
 * items from the result. A clock tick drives two things: the check whether the answer is due for
 * renewal, and the time by which the items are built. Meetings come from a second lookup by id, so
 * an event is first shown as the backend sent it and gets its record once that lookup has it.
 */
import { useQuery } from '@tanstack/react-query'
import dayjs from 'dayjs'
import { useEffect, useEffectEvent, useMemo } from 'react'
import { allOf, fieldFilter, standardObject, type ListRequest } from '#packages/list-filter/index.ts'
import { CalendarService } from '#packages/openapi-client/index.ts'
import type { CalendarEventEntry, MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useRelativeTime } from '../../../base/time/use-relative-time.ts'
import { useMeetingsWithRelationsByIds } from '../../meeting-records/use-meetings-with-relations-by-ids.ts'
import { isNativeCaptureActive } from '../../recording/state/native-capture.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { useLoadState } from '../lists/use-load-state.ts'
import { buildDisplayItems } from './display-items.ts'

const NOW_TICK_MS = 30_000
const FRESH_MS = 5 * 60_000
const KEPT_MS = 30 * 60_000
const MAX_EVENTS = 100

/** The user's calendar from today on. It follows the clock and the backend by itself, also in a hidden window. */
export function useMyCalendarEvents() {
  const tick = useRelativeTime(NOW_TICK_MS)
  const query = useCalendarQuery(tick)
  // The last tick can be older than an answer that has just arrived. Taking the later time keeps
  // the items from being built for a moment before their own data.
  const nowMs = Math.max(tick, query.dataUpdatedAt)
  const events = query.data?.list_data
  // An event without a meeting id yields an empty array, which `flatMap` drops, and the `Set`
  // makes sure a meeting shared by two events is asked for once.
  const meetingIds = useMemo(() => [...new Set(events?.flatMap(({ data }) => data.meeting_id || []))], [events])
  const { byId } = useMeetingsWithRelationsByIds(meetingIds, { hydrateUiFields: false })
  const capturedMeetingId = useRecordingStore((recording) => (isNativeCaptureActive(recording) ? recording.meetingId : null))

  const allEvents = useMemo(() => events?.map((event) => withMeeting(event, byId)) ?? [], [events, byId])
  const displayEvents = useMemo(() => buildDisplayItems(allEvents, nowMs, capturedMeetingId), [allEvents, nowMs, capturedMeetingId])
  return { allEvents, displayEvents, ...useLoadState(query), isFetching: query.isFetching, refetch: query.refetch }
}

function useCalendarQuery(tick: number) {
  const { id: userId } = useCurrentUser()
  const query = useQuery({
    // The day is no part of the key, so yesterday's answer stays until today's has arrived.
    queryKey: ['calendar_event', 'list', 'upcoming', userId],
    queryFn: () => loadUpcomingEvents(userId),
    staleTime: FRESH_MS,
    gcTime: KEPT_MS,
    refetchOnWindowFocus: 'always'
  })

  const renewIfDue = useEffectEvent((nowMs: number) => {
    const { isFetching, isError, dataUpdatedAt, refetch } = query
    // An answer from 23:58 is due at the first tick after midnight, though it is only minutes old,
    // because the local day has changed.
    const isDue = isError || nowMs - dataUpdatedAt >= FRESH_MS || dayjs(nowMs).isAfter(dataUpdatedAt, 'day')
    if (isDue && !isFetching) detach(refetch({ cancelRefetch: false }), 'renew the upcoming events')
  })
  // Only the tick triggers this, so a failed request is tried again at the next tick and not in a
  // tight loop.
  useEffect(() => renewIfDue(tick), [tick])
  return query
}

async function loadUpcomingEvents(userId: string) {
  const event = standardObject('user_calendar_event')
  const body: ListRequest = {
    use_corvath_db: true,
    filter_spec: {
      primary_object_identifier: event,
      filter: allOf(fieldFilter('ends_at', 'GT', getUpcomingEventsQueryAnchor()), fieldFilter('user_id', 'EQ', userId))
    },
    sorting_spec: { primary_object_identifier: event, ordered_sorters: [{ field: { path: ['starts_at'] }, order: 'asc' }] },
    ordered_object_fields: [{ relationship_id: 'user_calendar_event__to__meeting', field: { path: ['id'] } }],
    cursor: { page_index: 1, page_size: MAX_EVENTS }
  }
  return (await CalendarService.listCalendarEventsV2ApiV1ActivitiesCalendarsListEventsV2Post({ body, throwOnError: true })).data
}

/**
 * Local midnight written in UTC: at UTC+2 that is 22:00 of the day before. Events that ended
 * earlier today are therefore still loaded.
 */
function getUpcomingEventsQueryAnchor(): string {
  return dayjs().startOf('day').toISOString()
}

/**
 * Without a record in the map the same event object is returned; otherwise a copy, so the cached
 * answer is never altered.
 */
function withMeeting(event: CalendarEventEntry, meetings: Map<string, MeetingEntry>): CalendarEventEntry {
  const meeting = meetings.get(event.data.meeting_id ?? '')
  return meeting ? { ...event, related_records: { ...event.related_records, user_calendar_event__to__meeting: [meeting] } } : event
}
