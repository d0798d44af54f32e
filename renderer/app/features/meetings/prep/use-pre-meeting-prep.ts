import { apiClient, type ApiFailure } from '#packages/openapi-client/index.ts'
import type { NoteView, PreMeetingPrep } from '#packages/openapi-client/operations/index.ts'

const FRESH_MS = 5 * 60_000
const POLL_INTERVAL_MS = 3_500
const MAX_RETRIES = 3

export interface PreMeetingPrepQuery {
  preMeetingPrep: PreMeetingPrep | undefined
  /** True until the first answer only: that a meeting has no preparation is an answer too. */
  isLoading: boolean
  error: ApiFailure | null
  refetch(): Promise<unknown>
}

interface PrepLookup {
  meetingId: string | undefined
  isActive: boolean
  refetchOnMount?: boolean
}

/** A meeting's preparation, followed for as long as the backend works on it. */
export function usePreMeetingPrep({ meetingId = '', isActive, refetchOnMount }: PrepLookup): PreMeetingPrepQuery {
  const { data, isLoading, isFetched, error, refetch } = apiClient.MeetingService.useGetPreMeetingPrep({
    requestOptions: { path: { meeting_id: meetingId } },
    queryOptions: {
      enabled: isActive && meetingId !== '',
      staleTime: FRESH_MS,
      refetchInterval: ({ state }) => isPrepUnderWay(state.data) && POLL_INTERVAL_MS,
      retry: (retries, failure) => retries < MAX_RETRIES && !isPrepAbsent(failure),
      ...(refetchOnMount !== undefined && { refetchOnMount })
    }
  })
  return { preMeetingPrep: data, isLoading: isLoading && !isFetched, error, refetch }
}

export function isPrepUnderWay(prep: PreMeetingPrep | undefined): boolean {
  return prep?.status === 'PENDING' || prep?.status === 'GENERATING'
}

/** The one of a note's documents that holds the preparation. */
export function findPrepView(noteViews: NoteView[] | undefined): NoteView | undefined {
  return noteViews?.find(({ view_name }) => view_name === 'Pre-Meeting Prep')
}

function isPrepAbsent(failure: ApiFailure): boolean {
  return 'detail' in failure && typeof failure.detail === 'string' && failure.detail.includes('Pre-meeting preparation not found')
}
