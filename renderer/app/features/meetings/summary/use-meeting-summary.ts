import { useEffect } from 'react'
import { useShallow } from 'zustand/shallow'
import { translate } from '#packages/i18n/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import type { Meeting, NoteView } from '#packages/openapi-client/operations/index.ts'
import { announce } from '#packages/ui/index.ts'
import { getMeetingSummaryRevision, hasGeneratedMeetingSummary } from '../../meeting-records/summary-view.ts'
import {
  getSummaryGenerationRequest,
  useSummaryGenerationStore,
  type SummaryGenerationRequest
} from '../../recording/summaries/summary-generation-store.ts'
import { hasCompletedSummaryGeneration, shouldShowSummaryLoading } from '../../recording/summaries/summary-progress.ts'
import { useSummaryRequestExpiry } from '../../recording/summaries/use-summary-request-expiry.ts'

/** The summary that was asked for and has not come yet. */
export function useSummaryRequest(meetingId: string | null): SummaryGenerationRequest | undefined {
  return useSummaryGenerationStore(useShallow((requests) => (meetingId ? getSummaryGenerationRequest(requests, meetingId) : undefined)))
}

interface SummaryLookup {
  meetingId: string | null
  meeting: Meeting | undefined
  noteId: string | undefined
  /** When to ask for the note's documents again, given those that are known. */
  pollingIntervalMs: (noteViews: NoteView[] | undefined) => number | false
  freshness?: { staleTime: number; refetchOnMount: boolean }
}

/** The documents of a meeting's note, and how far its summary is. It ends the request for a summary once that has come. */
export function useMeetingSummary({ meetingId, meeting, noteId, pollingIntervalMs, freshness }: SummaryLookup) {
  const request = useSummaryRequest(meetingId)
  useSummaryRequestExpiry(meetingId, meeting?.meeting_status)
  const views = apiClient.NoteService.useListNoteViews({
    requestOptions: { path: { note_id: noteId ?? '' }, body: { render_content: true } },
    queryOptions: { enabled: noteId !== undefined, refetchInterval: ({ state }) => pollingIntervalMs(state.data), ...freshness }
  })
  const noteViews = views.data
  const hasGeneratedSummary = hasGeneratedMeetingSummary(noteViews)
  const hasCompletedRequestedSummary = hasCompletedSummaryGeneration(noteViews, request)

  useEffect(() => {
    if (!meetingId || !noteViews) return
    const { observeRevision, clearRequested } = useSummaryGenerationStore.getState()
    observeRevision(meetingId, getMeetingSummaryRevision(noteViews))
    if (!hasCompletedRequestedSummary) return
    clearRequested(meetingId)
    announce(translate('desktop:summary.ready', 'The summary is ready'))
  }, [meetingId, noteViews, hasCompletedRequestedSummary])

  return {
    noteViews,
    refetchNoteViews: views.refetch,
    /** Until the first answer or failure, nobody knows whether there is a summary. */
    isSummaryAvailabilityStillPending: noteId !== undefined && !noteViews && !views.isFetched,
    hasGeneratedSummary,
    isRequested: request !== undefined,
    isBeingWritten: shouldShowSummaryLoading({
      hasGeneratedSummary,
      hasLoadedSummaryState: noteViews !== undefined,
      isGenerationRequested: request !== undefined,
      hasCompletedRequestedSummary,
      isMeetingAnalyzing: meeting?.meeting_status === 'analyzing'
    })
  }
}
