import { useEffect, useRef } from 'react'
import { apiClient, MeetingService } from '#packages/openapi-client/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { MEETING_NOTE_RELATIONSHIP_FIELDS, noteIdOf } from '../../meeting-records/meeting-relationship-fields.ts'
import { getMeetingSummaryUpdatedAt } from '../../meeting-records/summary-view.ts'
import { useMeetingTranscript } from '../../meeting-records/use-meeting-transcript.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { finalPersistenceDrain } from '../saving/final-persistence-drain.ts'
import { isNativeCaptureActive } from '../state/native-capture.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { useStaleSummaryStore } from './stale-summary-store.ts'
import { isSummaryGenerationRequested, useSummaryGenerationStore } from './summary-generation-store.ts'

/** A meeting as it was when its recording began, as far as that is known yet. */
interface BeforeCapture {
  meetingId: string
  sentenceCount: number | null
  summarizedAt: string | null
}

/** Marks a meeting's summary as stale when a recording has added to its transcript. */
export function useStaleSummaryCaptureObserver(): void {
  const meetingId = useRecordingStore((recording) => (isNativeCaptureActive(recording) ? recording.meetingId : null))
  const noteId = noteIdOf(useMeeting(meetingId, { relationships: MEETING_NOTE_RELATIONSHIP_FIELDS }).record)
  const { data: noteViews } = apiClient.NoteService.useListNoteViews({
    requestOptions: { path: { note_id: noteId ?? '' }, body: { render_content: true } },
    queryOptions: { enabled: noteId !== undefined }
  })
  const { sentences, isLoading } = useMeetingTranscript(meetingId)
  const sentenceCount = isLoading ? null : sentences.length
  const summarizedAt = getMeetingSummaryUpdatedAt(noteViews)
  const before = useRef<BeforeCapture>(null)

  useEffect(() => {
    if (before.current && before.current.meetingId !== meetingId) {
      detach(detectStaleSummaryAfterCapture(before.current), 'see whether the summary is stale')
      before.current = null
    }
    if (!meetingId) return
    before.current ??= { meetingId, sentenceCount, summarizedAt }
    before.current.sentenceCount ??= sentenceCount
    before.current.summarizedAt ??= summarizedAt
  }, [meetingId, sentenceCount, summarizedAt])
}

async function detectStaleSummaryAfterCapture({ meetingId, sentenceCount, summarizedAt }: BeforeCapture): Promise<void> {
  if (sentenceCount === null || !summarizedAt || isSummaryGenerationRequested(useSummaryGenerationStore.getState(), meetingId)) return
  await finalPersistenceDrain.whenDrained()
  const { data } = await MeetingService.getTranscriptsApiV1MeetingsMeetingIdTranscriptsGet({ path: { meeting_id: meetingId } })
  if ((data?.transcript_sentences?.length ?? 0) > sentenceCount) useStaleSummaryStore.getState().markStale(meetingId, summarizedAt)
}
