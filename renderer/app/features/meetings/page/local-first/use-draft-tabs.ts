import { useLayoutEffect } from 'react'
import { useFollowingState } from '#packages/ui/index.ts'
import { useLiveInsightsTabAnalytics } from '../../../live-insights/use-live-insights-tab-analytics.ts'
import { useIsLiveMeetingWorkspaceEnabled } from '../../../live-insights/following/use-live-insights-source.ts'
import { useMeetingAssist } from '../../../live-insights/use-meeting-assist.ts'
import { useRecordingContentTab } from '../../../live-insights/use-recording-content-tab.ts'
import type { DraftFacts } from '../../../notes/drafts/use-draft-facts.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { useRememberedTab } from '../../tabs/meeting-tab-preferences.ts'
import { getAvailableMeetingTabs, getPreferredMeetingTab } from '../../tabs/meeting-tabs.ts'
import { useCaptureState } from '../../../recording/state/use-capture-state.ts'
import { useOnSummaryRequest } from '../use-on-summary-request.ts'
import { useWayToNotes } from '../use-way-to-notes.ts'
import { useWriting } from '../use-writing.ts'

/** The tabs of a note that began on this device, and the one that shows. */
export function useDraftTabs(
  draft: LocalNoteDraft,
  { meetingId, sessionId }: DraftFacts,
  summary: { hasGeneratedSummary: boolean; isRequested: boolean }
) {
  const hasSummaryTab = summary.hasGeneratedSummary || summary.isRequested
  const ownTabs = getAvailableMeetingTabs('before-during', hasSummaryTab, { includeMeetingPrep: false })
  const [rememberedTab, rememberTab] = useRememberedTab()
  // Notes that are being written in are the user's choice, which nothing that comes by itself takes back.
  const writing = useWriting(() => choose('notes'))
  // For as long as a summary is awaited, every other choice leads back to it.
  const [leadsToSummary, setLeadsToSummary] = useFollowingState(summary.isRequested, (isRequested) => isRequested && !writing.isWriting)
  useLayoutEffect(() => {
    if (leadsToSummary && rememberedTab !== 'summary') rememberTab('summary')
  }, [leadsToSummary, rememberedTab, rememberTab])

  // A new note has the tabs of a recording from its first moment, so that they don't push in while the user types.
  const { isRecording, isStarting } = useCaptureState(meetingId)
  const isWorkspaceEnabled = useIsLiveMeetingWorkspaceEnabled()
  const reservesRecordingTabs = isWorkspaceEnabled && draft.createdLocallyThisSession && (!sessionId || isStarting)
  const assist = useMeetingAssist(meetingId) ?? null
  const isOffered = assist !== null || reservesRecordingTabs
  const recordingContent = useRecordingContentTab(draft.draftId, isRecording ? [] : ownTabs)
  const reportSelection = useLiveInsightsTabAnalytics({
    pageKey: draft.draftId,
    meetingId,
    isOffered,
    isRecording: isRecording || reservesRecordingTabs
  })

  const value = isOffered ? recordingContent.value : getPreferredMeetingTab(ownTabs, undefined, rememberedTab)
  function choose(tab: typeof value): void {
    reportSelection(tab, value)
    recordingContent.onChange(tab)
    if (tab !== 'live-insights') rememberTab(tab)
  }

  useWayToNotes(meetingId, () => {
    setLeadsToSummary(false)
    if (value !== 'notes') choose('notes')
  })
  useOnSummaryRequest(summary.isRequested, () => writing.isWriting || recordingContent.onChange('summary'))

  return { assist, notesArea: writing.area, tabs: isOffered ? recordingContent.tabs : ownTabs, hasSummaryTab, value, choose }
}
