import { useEffect, useRef } from 'react'
import { apiClient, MeetingService } from '#packages/openapi-client/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { MEETING_NOTE_RELATIONSHIP_FIELDS, noteIdOf } from '../../meeting-records/meeting-relationship-fields.ts'
import { getMeetingSummaryUpdatedAt } from '../../meeting-records/summary-view.ts'
import { useMeetingTranscript } from '../../meeting-records/use-meeting-transcript.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'
import { isNativeCaptureActive } from '../state/native-capture.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { useStaleSummaryStore } from './stale-summary-store.ts'
import { isSummaryGenerationRequested, useSummaryGenerationStore } from './summary-generation-store.ts'

/** A meeting as it was when its recording began, as far as that is known yet. */
interface BeforeCapture {
  meetingId: string
  countBefore: number | null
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
    before.current ??= { meetingId, countBefore: sentenceCount, summarizedAt }
    before.current.countBefore ??= sentenceCount
    before.current.summarizedAt ??= summarizedAt
  }, [meetingId, sentenceCount, summarizedAt])
}

/** Marks the summary if the transcript has grown since, or is going to when the rest is saved. */
export async function detectStaleSummaryAfterCapture({ meetingId, countBefore, summarizedAt }: BeforeCapture): Promise<void> {
  if (countBefore === null || !summarizedAt || isSummaryGenerationRequested(useSummaryGenerationStore.getState(), meetingId)) return
  const isUnsaved = (await drainFinalPersistence(meetingId)) !== 'drained'
  if (isUnsaved || (await countSavedSentences(meetingId)) > countBefore) useStaleSummaryStore.getState().markStale(meetingId, summarizedAt)
}

async function countSavedSentences(meetingId: string): Promise<number> {
  const { data } = await MeetingService.getTranscriptsApiV1MeetingsMeetingIdTranscriptsGet({ path: { meeting_id: meetingId } })
  return data?.transcript_sentences?.length ?? 0
}
