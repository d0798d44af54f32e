import { queryOptions, type QueryClient } from '@tanstack/react-query'
import { changeCustomWords, MeetingService, OrganizationService, TrackerService } from '#packages/openapi-client/index.ts'
import type { CustomWord } from '#packages/openapi-client/operations/index.ts'

const ORG_CUSTOM_WORDS_QUERY_KEY = ['transcriptionKeyterms', 'orgCustomWords']
const ORG_VOCABULARY_STALE_MS = 5 * 60_000
const MEETING_WORDS_STALE_MS = 60_000

/** The names of a meeting's people and companies. */
export function meetingWordsQuery(meetingId: string) {
  return queryOptions({
    queryKey: ['transcriptionKeyterms', 'meetingWords', meetingId],
    staleTime: MEETING_WORDS_STALE_MS,
    async queryFn({ signal }) {
      const request = { path: { meeting_id: meetingId }, signal, throwOnError: true } as const
      const { data } = await MeetingService.getMeetingTranscriptionHintWordsApiV1MeetingsMeetingIdTranscriptionHintWordsGet(request)
      return data.words ?? []
    }
  })
}

/** The words that the organisation has taught the transcription. */
export function orgCustomWordsQueryOptions(organizationId: string) {
  return queryOptions({
    queryKey: orgCustomWordsQueryKey(organizationId),
    staleTime: ORG_VOCABULARY_STALE_MS,
    async queryFn({ signal }) {
      const request = { path: { organization_id: organizationId }, signal, throwOnError: true } as const
      const { data } = await OrganizationService.getOrganizationApiV1OrganizationOrganizationIdGet(request)
      return data.organization_profile?.custom_words ?? []
    }
  })
}

/** The phrases that the organisation's trackers listen for. */
export function trackerPhrasesQuery(organizationId: string) {
  return queryOptions({
    queryKey: ['transcriptionKeyterms', 'trackerPhrases', organizationId],
    staleTime: ORG_VOCABULARY_STALE_MS,
    async queryFn({ signal }) {
      const { data } = await TrackerService.listTrackersApiV1TrackersListPost({ body: {}, signal, throwOnError: true })
      return (data.list_data ?? []).flatMap(({ phrases }) => phrases ?? [])
    }
  })
}

interface CustomWordsChange {
  organizationId: string
  /** Gets the list as the backend holds it now, with what colleagues have added. */
  change: (present: CustomWord[]) => CustomWord[]
  queryClient: QueryClient
}

/** Changes the organisation's words; the next recording starts with them. Gives the list as saved. */
export async function saveOrgCustomWords({ organizationId, change, queryClient }: CustomWordsChange): Promise<CustomWord[]> {
  const saved = await changeCustomWords(organizationId, change)
  const queryKey = orgCustomWordsQueryKey(organizationId)
  // A read that is still under way would bring the old list back.
  await queryClient.cancelQueries({ queryKey, exact: true })
  queryClient.setQueryData(queryKey, saved)
  return saved
}

export function mapOrgCustomWordsToKeyterms(words: CustomWord[]): string[] {
  return words.map(({ word }) => word)
}

function orgCustomWordsQueryKey(organizationId: string): string[] {
  return [...ORG_CUSTOM_WORDS_QUERY_KEY, organizationId]
}
