import { useEffect } from 'react'
import { apiClient } from '#packages/openapi-client/index.ts'
import { MEETING_NOTE_RELATIONSHIP_FIELDS, noteIdOf } from '../../meeting-records/meeting-relationship-fields.ts'
import { getMeetingSummaryUpdatedAt } from '../../meeting-records/summary-view.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { useRecordingStore, type RecordingStoreState } from '../state/recording-store.ts'
import { ANY_TIME, useStaleSummaryStore } from './stale-summary-store.ts'
import { isSummaryGenerationRequested, useSummaryGenerationStore } from './summary-generation-store.ts'

/** Marks a meeting's summary as stale as soon as a recording hears more. At its end it would be too late, if the app is quit before. */
export function useStaleSummaryCaptureObserver(): void {
  const meetingId = useRecordingStore((recording) => (hasHeardSomething(recording) ? recording.meetingId : null))
  // A recording that only writes down what was said before is soon over, and the summary may have been asked for without it.
  const isLate = useRecordingStore(({ status }) => status === 'processing')
  const noteId = noteIdOf(useMeeting(meetingId, { relationships: MEETING_NOTE_RELATIONSHIP_FIELDS }).record)
  const { data: noteViews } = apiClient.NoteService.useListNoteViews({
    requestOptions: { path: { note_id: noteId ?? '' }, body: { render_content: true } },
    queryOptions: { enabled: noteId !== undefined }
  })
  // One that was asked for before may come without what is said now, and nobody may see it come.
  const isAwaited = useSummaryGenerationStore((requests) => meetingId !== null && isSummaryGenerationRequested(requests, meetingId))
  const summarizedAt = isLate || isAwaited ? ANY_TIME : getMeetingSummaryUpdatedAt(noteViews)

  useEffect(() => {
    if (meetingId && summarizedAt) useStaleSummaryStore.getState().markStale(meetingId, summarizedAt)
  }, [meetingId, summarizedAt])
}

/** A sentence that is only begun will be saved too, even if the app is quit in the middle of it. */
function hasHeardSomething({ transcriptSegments, partialSegment }: RecordingStoreState): boolean {
  return transcriptSegments.length > 0 || partialSegment !== null
}
