import { apiClient, queryClient } from '#packages/openapi-client/index.ts'
import type { TranscriptSentence } from '#packages/openapi-client/operations/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { hasQueryId } from './meeting-caches.ts'
import { isLookupableMeetingId } from './meeting-route-id.ts'

const NO_SENTENCES: TranscriptSentence[] = []

/** What the backend holds of what was said in a meeting. */
export function useMeetingTranscript(meetingId: string | null | undefined) {
  const { data, isLoading, isError, refetch } = apiClient.MeetingService.useGetTranscripts({
    requestOptions: { path: { meeting_id: meetingId ?? '' } },
    queryOptions: { enabled: isLookupableMeetingId(meetingId) }
  })
  return { transcript: data, sentences: data?.transcript_sentences ?? NO_SENTENCES, isLoading, isError, refetch }
}

/** Has the transcripts read anew, when a recording has added to one. */
export function refreshMeetingTranscripts(): void {
  detach(queryClient.invalidateQueries({ predicate: (query) => hasQueryId(query, 'getTranscripts') }), 'read the transcript anew')
}
