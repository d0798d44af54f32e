import { apiClient } from '#packages/openapi-client/index.ts'
import type { TranscriptSentence } from '#packages/openapi-client/operations/index.ts'

const NO_SENTENCES: TranscriptSentence[] = []

/** What the backend holds of what was said in a meeting. */
export function useMeetingTranscript(meetingId: string | null | undefined) {
  const { data, isLoading, isError, refetch } = apiClient.MeetingService.useGetTranscripts({
    requestOptions: { path: { meeting_id: meetingId ?? '' } },
    queryOptions: { enabled: Boolean(meetingId) }
  })
  return { transcript: data, sentences: data?.transcript_sentences ?? NO_SENTENCES, isLoading, isError, refetch }
}
