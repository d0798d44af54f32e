import { useCallback, useEffect, useMemo, useState } from 'react'
import type { RelatedObjectField } from '#packages/list-filter/index.ts'
import { apiClient, type ApiFailure } from '#packages/openapi-client/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { missingAnswerInterval } from '../../base/network/missing-answer-interval.ts'
import {
  FRESH_MEETING_MAX_WAIT_MS,
  FRESH_MEETING_POLL_INTERVAL_MS,
  isFreshMeetingReady,
  isMeetingPropagationNotFound,
  retainFreshMeetingRecord
} from './fresh-meeting.ts'
import { DEFAULT_MEETING_RELATIONSHIP_FIELDS } from './meeting-relationship-fields.ts'
import { isLookupableMeetingId } from './meeting-route-id.ts'

const STATUS_POLL_INTERVAL_MS = 3000

interface MeetingOptions {
  /** This app has just created the meeting: it counts as loading until it is there with its note, for a few seconds at most. */
  freshlyCreated?: boolean
  /** Asks again and again, for a caller that waits for a change of status. */
  pollingEnabled?: boolean
  relationships?: RelatedObjectField[]
}

/** One meeting with its related records. */
export function useMeeting(
  meetingId: string | null | undefined,
  { freshlyCreated = false, pollingEnabled = false, relationships = DEFAULT_MEETING_RELATIONSHIP_FIELDS }: MeetingOptions = {}
) {
  const isLookupable = isLookupableMeetingId(meetingId)
  const { hasExpired, restart } = usePropagationWindow(freshlyCreated ? meetingId : null)
  const isPropagating = freshlyCreated && !hasExpired

  const query = apiClient.MeetingService.useListMeetingsV2({
    requestOptions: { body: { use_corvath_db: true, record_id: meetingId ?? '', ordered_object_fields: relationships } },
    queryOptions: {
      enabled: isLookupable,
      ...(freshlyCreated && { retry: false, refetchOnWindowFocus: false, staleTime: 0 }),
      refetchInterval({ state }) {
        const record = state.data?.list_data[0]
        // Nobody tells when the backend has done its work on it.
        if (pollingEnabled || record?.data.meeting_status === 'analyzing') return STATUS_POLL_INTERVAL_MS
        // Somebody may be writing for a page that has yet to load.
        if (state.error && !state.data && !isRefusal(state.error)) return missingAnswerInterval(state)
        return isPropagating && !isFreshMeetingReady(record) && FRESH_MEETING_POLL_INTERVAL_MS
      }
    }
  })

  const isNotListedYet = isMeetingPropagationNotFound(query.error) && (isPropagating || (freshlyCreated && !query.data))
  const error = isNotListedYet ? null : query.error
  // An outage takes nothing away that was read before; only the backend's word that the meeting is gone does.
  const record = useRetainedRecord(isRefusal(error) ? undefined : query.data?.list_data[0], meetingId, isPropagating)
  const shouldWaitForFreshMeeting = isPropagating && !error && !isFreshMeetingReady(record)

  const refetchQuery = query.refetch
  const refetch = useCallback(
    async ({ restartPropagationWindow = true } = {}) => {
      if (!isLookupable) return undefined
      if (restartPropagationWindow) restart()
      return refetchQuery()
    },
    [isLookupable, restart, refetchQuery]
  )

  return { meeting: record?.data, record, isLoading: query.isLoading || shouldWaitForFreshMeeting, error, refetch }
}

/** Whether the backend says that there is no such meeting for this user. */
export function isRefusal(error: ApiFailure | null): boolean {
  return error !== null && 'status' in error && [403, 404, 410].includes(error.status)
}

/** The time that a fresh meeting is given to appear. */
function usePropagationWindow(meetingId: string | null | undefined) {
  const [expiredFor, setExpiredFor] = useState<string | null>(null)
  const [restarts, setRestarts] = useState(0)
  useEffect(() => {
    if (!meetingId) return undefined
    const timer = setTimeout(() => setExpiredFor(meetingId), FRESH_MEETING_MAX_WAIT_MS)
    return () => {
      clearTimeout(timer)
      setExpiredFor(null)
    }
  }, [meetingId, restarts])
  const restart = useCallback(() => setRestarts((count) => count + 1), [])
  return { hasExpired: expiredFor !== null && expiredFor === meetingId, restart }
}

/** While a meeting propagates, an answer may know less than the one before it. */
function useRetainedRecord(queried: MeetingEntry | undefined, meetingId: string | null | undefined, isPropagating: boolean) {
  const [retained, setRetained] = useState<{ meetingId: typeof meetingId; record: MeetingEntry }>()
  const previous = retained?.meetingId === meetingId ? retained?.record : undefined
  const knowsAsMuch = isFreshMeetingReady(queried) || !isFreshMeetingReady(previous)
  if (isPropagating && queried && queried !== previous && knowsAsMuch) setRetained({ meetingId, record: queried })
  return useMemo(() => (isPropagating ? retainFreshMeetingRecord(queried, previous) : queried), [queried, previous, isPropagating])
}
