import { useEffect, useMemo, useState } from 'react'
import type { Meeting, NoteView } from '#packages/openapi-client/operations/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { getSummaryPollingIntervalMs } from '../../../recording/summaries/summary-progress.ts'
import type { MeetingTab } from '../../meeting-search.ts'
import { findPrepView, usePreMeetingPrep } from '../../prep/use-pre-meeting-prep.ts'
import { useMeetingSummary, useSummaryRequest } from '../../summary/use-meeting-summary.ts'
import { determineMeetingStage, determineMeetingState } from '../../tabs/meeting-stage.ts'
import { useRememberedTab } from '../../tabs/meeting-tab-preferences.ts'
import { getAvailableMeetingTabs, shouldIncludeMeetingPrepTab, shouldWaitForMeetingPrepAvailability } from '../../tabs/meeting-tabs.ts'

const NOTE_VIEWS_FRESHNESS = { staleTime: 30_000, refetchOnMount: false }
const PREP_VIEW_POLL_INTERVAL_MS = 3_000

/** What a meeting has to show beside its notes, and which tabs follow from that. */
export function useMeetingContent(meeting: Meeting, noteId: string | undefined, requestedTab: MeetingTab | undefined) {
  // Time alone changes no tab under the reader's eyes.
  const state = useMemo(() => determineMeetingState(meeting), [meeting])
  const stage = determineMeetingStage(state, meeting.is_recorded === true)
  const isPastMeeting = state === 'past'

  const isPrepAllowed = !isLocalAdhocTranscription(meeting)
  const [isPrepGenerating, setIsPrepGenerating] = useState(false)
  const prepQuery = usePreMeetingPrep({ meetingId: meeting.id, isActive: isPrepAllowed && !isPastMeeting, refetchOnMount: false })
  const prepText = prepQuery.preMeetingPrep?.status === 'COMPLETED' ? prepQuery.preMeetingPrep.content : undefined

  const summaryRequest = useSummaryRequest(meeting.id)
  const pollingIntervalMs = (noteViews: NoteView[] | undefined) =>
    getSummaryPollingIntervalMs({
      noteViews,
      summaryRequest,
      isMeetingAnalyzing: meeting.meeting_status === 'analyzing',
      isMeetingRecorded: meeting.is_recorded === true
    }) ||
    (Boolean(prepText) && !findPrepView(noteViews) && PREP_VIEW_POLL_INTERVAL_MS)
  const summary = useMeetingSummary({ meetingId: meeting.id, meeting, noteId, pollingIntervalMs, freshness: NOTE_VIEWS_FRESHNESS })

  // A new preparation is a new document of the note, or a new revision of one.
  const { refetchNoteViews } = summary
  useEffect(() => {
    if (prepText && noteId) detach(refetchNoteViews({ cancelRefetch: false }), 'load the documents of a note')
  }, [prepText, noteId, refetchNoteViews])

  const [rememberedTab] = useRememberedTab()
  const shouldShowSummaryTab =
    summary.hasGeneratedSummary || summary.isRequested || (summary.isSummaryAvailabilityStillPending && stage === 'past-recorded')
  const prep = { isAllowed: isPrepAllowed, isLoading: prepQuery.isLoading, isGenerating: isPrepGenerating }
  const includeMeetingPrep = shouldIncludeMeetingPrepTab({ ...prep, status: prepQuery.preMeetingPrep?.status })
  const isRememberedTabAvailable = rememberedTab === 'notes' || (rememberedTab === 'summary' && shouldShowSummaryTab)
  const isPrepPending = shouldWaitForMeetingPrepAvailability({
    ...prep,
    isPastMeeting,
    requestedTab,
    rememberedTab,
    isRememberedTabAvailable
  })

  return {
    tabs: getAvailableMeetingTabs(stage, shouldShowSummaryTab, { includeMeetingPrep }),
    /** It is too early to say which tab opens. */
    isPending: summary.isSummaryAvailabilityStillPending || isPrepPending,
    isPastMeeting,
    /** They come with a recording: a meeting that nobody has recorded has some only if somebody does so now. */
    canHaveLiveInsights: meeting.is_recorded === true || Boolean(meeting.origin_platform) || state === 'current',
    summary,
    prep: { ...prep, isPending: isPrepPending, query: prepQuery, setIsGenerating: setIsPrepGenerating }
  }
}

export type MeetingContent = ReturnType<typeof useMeetingContent>

/** A recording that somebody started on the spot: there was nothing to prepare for. */
function isLocalAdhocTranscription({ origin_platform, meeting_url, is_bot_enabled }: Meeting): boolean {
  return origin_platform === 'DESKTOP' && !meeting_url && is_bot_enabled !== true
}
