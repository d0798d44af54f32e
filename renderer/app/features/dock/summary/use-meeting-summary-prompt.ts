/*
 * Gathers what is known of a meeting, its transcript, its note's views and its stale mark, and has
 * resolveMeetingSummaryPrompt choose the kind of prompt from it. The choice is worked out anew on
 * each render, so a change in the stores or queries moves the prompt along. Generating goes
 * through useEndAndSummarize, whose pending state feeds back into the choice.
 */
import { apiClient } from '#packages/openapi-client/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { noteIdOf } from '../../meeting-records/meeting-relationship-fields.ts'
import { getMeetingSummaryUpdatedAt, hasGeneratedMeetingSummary } from '../../meeting-records/summary-view.ts'
import { useMeetingTranscript } from '../../meeting-records/use-meeting-transcript.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { hasUnsavedSpeech, useRecordingWorkStore } from '../../recording/state/recording-work-store.ts'
import { isSummaryStale, useStaleSummaryStore } from '../../recording/summaries/stale-summary-store.ts'
import { resolveMeetingSummaryPrompt } from '../../recording/summaries/summary-progress.ts'
import { useEndAndSummarize } from './use-end-and-summarize.ts'

export interface PromptedMeeting {
  meetingId: string
  isCaptureLive: boolean
}

/** Whether a meeting needs its notes written, or written again. */
export function useMeetingSummaryPrompt({ meetingId, isCaptureLive }: PromptedMeeting) {
  const { meeting, record, isLoading } = useMeeting(meetingId)
  const transcript = useMeetingTranscript(meetingId)
  const noteId = noteIdOf(record)
  // A meeting may have no note yet. The query is then disabled, and the path built from the
  // fallback is not requested.
  const views = apiClient.NoteService.useListNoteViews({
    requestOptions: { path: { note_id: noteId ?? '' }, body: { render_content: true } },
    queryOptions: { enabled: noteId !== undefined }
  })
  const isStale = useStaleSummaryStore((marks) => isSummaryStale(marks, meetingId, getMeetingSummaryUpdatedAt(views.data)))
  // Notes that are written before it is saved would be out of date at once.
  const isSpeechWaiting = useRecordingWorkStore((work) => hasUnsavedSpeech(meetingId, work))
  const { endAndSummarize, isPending } = useEndAndSummarize({ meetingId, meeting })

  // A disabled query without data stays pending, so views.isPending counts only when there is a
  // note. Otherwise a meeting without one would never settle. A stale mark is held back while
  // speech is unsaved: isStale true with isSpeechWaiting true gives false.
  const kind = resolveMeetingSummaryPrompt({
    hasSettledState: !isLoading && !transcript.isLoading && (!noteId || !views.isPending),
    hasTranscript: transcript.sentences.length > 0,
    hasGeneratedSummary: hasGeneratedMeetingSummary(views.data),
    isSummaryStale: isStale && !isSpeechWaiting,
    isGenerationRequested: isPending,
    isCaptureLive,
    isMeetingAnalyzing: meeting?.meeting_status === 'analyzing'
  })
  return {
    kind,
    generate: () => detach(endAndSummarize(), 'generate the notes'),
    // Touches the stale mark alone, not a summary request that is under way.
    dismiss: () => useStaleSummaryStore.getState().dismiss(meetingId)
  }
}
