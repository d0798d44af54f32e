import { useEffect } from 'react'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { useHasLasted } from '../../../../base/time/use-has-lasted.ts'
import { useLiveInsightsTabAnalytics } from '../../../live-insights/use-live-insights-tab-analytics.ts'
import { useMeetingAssist } from '../../../live-insights/use-meeting-assist.ts'
import { useRecordingContentTab } from '../../../live-insights/use-recording-content-tab.ts'
import { isTypedAhead } from '../../../notes/editing/type-ahead.ts'
import type { MeetingTab } from '../../meeting-search.ts'
import { useRememberedTab } from '../../tabs/meeting-tab-preferences.ts'
import { getPreferredMeetingTab } from '../../tabs/meeting-tabs.ts'
import { useLastKnown } from '../../tabs/use-last-known.ts'
import { useCaptureState } from '../../../recording/state/use-capture-state.ts'
import { useOnSummaryRequest } from '../use-on-summary-request.ts'
import { useWayToNotes } from '../use-way-to-notes.ts'
import { useWriting } from '../use-writing.ts'
import type { MeetingContent } from './use-meeting-content.ts'

/** A slow backend takes less to end a recording. */
const ENDING_PATIENCE_MS = 10_000

/** The tab that a meeting shows. Every choice is remembered, and what is remembered is preferred, so the choice needs no state here. */
export function useTabChoice(meeting: Meeting, content: MeetingContent, requestedTab: MeetingTab | undefined) {
  const { id: meetingId } = meeting
  const { tabs, isPending, summary } = content
  const [rememberedTab, rememberTab] = useRememberedTab()
  const selectedTab = getPreferredMeetingTab(tabs, requestedTab, rememberedTab)
  useEffect(() => {
    if (!rememberedTab && !isPending && selectedTab === requestedTab) rememberTab(selectedTab)
  }, [rememberedTab, isPending, selectedTab, requestedTab, rememberTab])

  const { isRecording, isStarting } = useCaptureState(meetingId)
  const isCapturing = isRecording || isStarting
  const knownAssist = useMeetingAssist(meetingId)
  const assist = knownAssist ?? null
  // After Stop the backend has yet to end the recording, and mostly the meeting or its live insights with it. The tabs change only then,
  // unless it goes on: a stop on the nub leaves it open, and a colleague may still record.
  const hasRecorded = useLastKnown(isRecording) && !isRecording
  const isOpen = Boolean(hasRecorded && (meeting.active_local_meeting_session_id || assist?.view?.isLive))
  const isLeftOpen = useHasLasted(isOpen, ENDING_PATIENCE_MS)
  const isEnding = isOpen && !isLeftOpen
  const tabsAfterwards = isEnding ? tabs.filter(({ key }) => key !== 'meeting-prep') : tabs
  const recordingContent = useRecordingContentTab(meetingId, isCapturing ? [] : tabsAfterwards, {
    defaultTab: isCapturing ? 'notes' : selectedTab,
    preserveDefault: assist !== null && isCapturing,
    requestedTab
  })
  const reportSelection = useLiveInsightsTabAnalytics({
    pageKey: meetingId,
    meetingId,
    isOffered: assist !== null,
    isRecording: isCapturing
  })
  const value = assist ? recordingContent.value : selectedTab

  function choose(tab: typeof value): void {
    reportSelection(tab, value)
    recordingContent.onChange(tab)
    if (tab !== 'live-insights') rememberTab(tab)
  }

  // Before it is known which tab opens, the notes may yet make way for another, and take what is typed for them out of sight.
  useWayToNotes(meetingId, () => (value === 'notes' && !(isPending && isTypedAhead(meetingId))) || choose('notes'))

  // Notes that are being written in are the user's choice, which nothing that comes by itself takes back.
  const writing = useWriting(() => choose('notes'))
  useOnSummaryRequest(summary.isRequested, () => writing.isWriting || choose('summary'))

  return {
    assist,
    /** Live insights come before the other tabs, and would push them away from under the pointer. */
    areLiveInsightsAwaited: content.canHaveLiveInsights && knownAssist === undefined,
    tabs: assist ? recordingContent.tabs : tabs,
    value,
    choose,
    notesArea: value === 'notes' ? writing.area : undefined,
    /** Live insights don't wait for the rest in the middle of a call. */
    isPending: isPending && !writing.isWriting && !(assist && isCapturing)
  }
}
