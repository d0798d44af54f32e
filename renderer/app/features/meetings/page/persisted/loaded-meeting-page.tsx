/*
 * Shows a meeting whose backend record is at hand, with its title, actions, associations and the
 * content of one tab. The record feeds `useMeetingContent`, whose result feeds `useTabChoice`, and
 * the chosen tab then decides both the layout of the frame and what fills it. The header controls
 * stand behind a skeleton until the content, the calendar event and the relationships are there,
 * while live insights can delay them only for a limited time. State that the tabs and the actions
 * menu both need, such as the copy source of the summary and the running prep generation, is
 * passed through this page.
 */
import { useEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry, MeetingRelations } from '#packages/openapi-client/operations/index.ts'
import { Badge, cn, toast } from '#packages/ui/index.ts'
import { useHasLasted } from '../../../../base/time/use-has-lasted.ts'
import { LiveInsightAgentPage } from '../../../live-insights/live-insight-agent-page.tsx'
import { MeetingMediaMeetingPagePreview } from '../../../media/playback/meeting-media-meeting-page-preview.tsx'
import { noteIdOf } from '../../../meeting-records/meeting-relationship-fields.ts'
import { getMeetingSourceDetails } from '../../../meeting-records/meeting-source.ts'
import { useRecentlyViewedMeetingsStore } from '../../../meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { titleOrFallback } from '../../../meeting-records/title-or-fallback.ts'
import { useMeetingNoteCollaborationLifecycle } from '../../../notes/documents/use-meeting-note-collaboration-lifecycle.ts'
import { NoteAhead } from '../../../notes/editing/note-ahead.tsx'
import { NoteContentSkeleton } from '../../../notes/note-content-skeleton.tsx'
import { ActionsDropdown } from '../../actions/actions-dropdown.tsx'
import { calendarGroupKeyOf, useCalendarEventByGroupKey } from '../../context/calendar/use-calendar-event-by-group-key.ts'
import { EditableMeetingAssociationsList } from '../../context/editable-meeting-associations-list.tsx'
import { EditableInlineText } from '../../header/editable-inline-text.tsx'
import { SpeakerNamesExtensionBanner } from '../../header/speaker-names-extension-banner.tsx'
import type { MeetingTab } from '../../meeting-search.ts'
import { TabMeetingPrep } from '../../prep/tab-meeting-prep.tsx'
import type { SummaryCopySource } from '../../summary/summary-copy-source.ts'
import { TabSummary } from '../../summary/tab-summary.tsx'
import { MeetingContentSwitcher } from '../../tabs/meeting-content-switcher.tsx'
import { getActiveAnalysisStage } from '../../tabs/meeting-stage.ts'
import { MeetingTabContent } from '../../tabs/meeting-tab-content.tsx'
import { TabNotes } from '../../tabs/tab-notes.tsx'
import { GroupedMeetingControls } from '../grouped-meeting-controls.tsx'
import { HeaderControlsSkeleton } from '../meeting-detail-loading-state.tsx'
import { MEETING_TITLE_CLASS_NAME, MeetingDetailShell } from '../meeting-detail-shell.tsx'
import { renameMeeting, tellUnsavedTitle } from '../rename-meeting.ts'
import { useRememberViewedMeeting } from '../use-remember-viewed-meeting.ts'
import { useMeetingContent } from './use-meeting-content.ts'
import { useTabChoice } from './use-tab-choice.ts'

/**
 * Readiness has to hold this long without a break before `useReveal` shows the controls.
 */
const HEADER_CONTROLS_REVEAL_DELAY_MS = 200
/** Live insights that do not answer hold up no other tab. */
const LIVE_INSIGHTS_PATIENCE_MS = 3000

interface LoadedMeetingPageProps {
  record: MeetingEntry
  relatedRecords: MeetingRelations
  /**
   * Holds back only the header's controls; the title and the tab content render regardless.
   */
  areRelationshipsLoading: boolean
  refetch: () => void
  initialTab: MeetingTab | undefined
}

/** A meeting from the backend with its header, its actions and its tabs. */
export function LoadedMeetingPage({ record, relatedRecords, areRelationshipsLoading, refetch, initialTab }: LoadedMeetingPageProps) {
  const meeting = record.data
  const noteId = noteIdOf(record)
  useMeetingNoteCollaborationLifecycle(noteId)
  useRememberViewedMeeting(meeting.id, meeting.title, getMeetingSourceDetails(record).source)

  const content = useMeetingContent(meeting, noteId, initialTab)
  const { summary, prep } = content
  const tab = useTabChoice(meeting, content, initialTab)
  const showsLiveInsights = tab.value === 'live-insights'
  // Reported by the summary tab and read by the actions menu, which sits outside that tab. The
  // value outlives a switch to another tab, so the menu is told separately, through
  // `isSummaryActive`, whether the summary is on screen and finished.
  const [summaryCopySource, setSummaryCopySource] = useState<SummaryCopySource | null>(null)

  const calendarEvent = useCalendarEventByGroupKey(calendarGroupKeyOf(meeting), { refetchOnMount: false })
  // Leaves the live insights out, so that the patience below is spent only while they are the last
  // thing missing.
  const areOthersReady = !content.isPending && !calendarEvent.isLoading && !areRelationshipsLoading
  // If the rest is ready at 1000 ms and the live insights are still awaited, they count as late at
  // about 4000 ms, and the controls follow some 200 ms after that.
  const areLiveInsightsLate = useHasLasted(areOthersReady && tab.areLiveInsightsAwaited, LIVE_INSIGHTS_PATIENCE_MS)
  const areControlsRevealed = useReveal(areOthersReady && (!tab.areLiveInsightsAwaited || areLiveInsightsLate))

  const saveTitle = (title: string) => saveMeetingTitle(meeting.id, title)

  // A pending choice wins over the tab's value, so no tab mounts before the choice is settled.
  // Live insights never get here, because the page renders them in place of this content; whatever
  // is neither summary nor prep falls through to the notes.
  function renderContent() {
    if (tab.isPending) {
      // A pending prep names the wait even when other content is pending too.
      const label = prep.isPending
        ? translate('desktop:meetingPrep.loading', 'Loading meeting prep')
        : translate('desktop:meeting.loadingNotes', 'Loading meeting notes')
      return (
        <NoteAhead noteOf={meeting.id}>
          <NoteContentSkeleton label={label} />
        </NoteAhead>
      )
    }
    // The summary is mounted only while it is the chosen tab, which is why `isActive` can be
    // constant.
    if (tab.value === 'summary') {
      return (
        <TabSummary
          meetingId={meeting.id}
          noteId={noteId}
          noteViews={summary.noteViews}
          isAnalyzing={summary.isBeingWritten}
          analysisStage={getActiveAnalysisStage(meeting)}
          isActive
          onCopySourceChange={setSummaryCopySource}
        />
      )
    }
    // Shares its generating flag with the actions menu, so a generation begun in one place shows
    // in the other.
    if (tab.value === 'meeting-prep') {
      return (
        <TabMeetingPrep
          meeting={meeting}
          noteId={noteId}
          noteViews={summary.noteViews}
          preMeetingPrepQuery={prep.query}
          isPrepGenerating={prep.isGenerating}
          onPrepGeneratingChange={prep.setIsGenerating}
        />
      )
    }
    return <TabNotes meetingId={meeting.id} noteId={noteId} onRetry={refetch} />
  }

  // Live insights alone get the wide frame that scrolls by itself, and the media preview gives way
  // to them. The title can be edited only if the meeting has an `origin_platform`. Once
  // `tab.assist` exists the controls appear at once, without waiting for the reveal.
  return (
    <MeetingDetailShell
      wide={showsLiveInsights}
      fillContent={showsLiveInsights}
      topBarActions={
        <ActionsDropdown
          meetingId={meeting.id}
          meeting={meeting}
          isPastMeeting={content.isPastMeeting}
          allowMeetingPrep={prep.isAllowed}
          hasGeneratedSummary={summary.hasGeneratedSummary}
          isSummaryActive={tab.value === 'summary' && !summary.isBeingWritten}
          summaryCopySource={summaryCopySource}
          isPrepGenerating={prep.isGenerating}
          preMeetingPrepQuery={prep.query}
          onPrepGeneratingChange={(isGenerating) => {
            prep.setIsGenerating(isGenerating)
            // Only the start of a generation switches the tab. When it ends, the user stays on
            // whichever tab is open by then.
            if (isGenerating) tab.choose('meeting-prep')
          }}
          onSummaryGenerating={() => tab.choose('summary')}
        />
      }
      groupedControls={<GroupedMeetingControls record={record} onUpdate={refetch} />}
      title={
        meeting.origin_platform ? (
          <EditableInlineText
            value={meeting.title ?? ''}
            onSave={saveTitle}
            placeholder={titleOrFallback(null)}
            className={MEETING_TITLE_CLASS_NAME}
          />
        ) : (
          <h1 className={cn(MEETING_TITLE_CLASS_NAME, 'wrap-break-word select-text')}>{titleOrFallback(meeting.title)}</h1>
        )
      }
      titleAdornment={meeting.is_no_show && <Badge variant="secondary">{translate('desktop:meeting.noShow', 'No show')}</Badge>}
      controls={
        areControlsRevealed || tab.assist ? (
          <>
            {tab.tabs.length > 1 && <MeetingContentSwitcher noteOf={meeting.id} tabs={tab.tabs} value={tab.value} onChange={tab.choose} />}
            <EditableMeetingAssociationsList
              meeting={record}
              relatedRecords={relatedRecords}
              onTitleSave={saveTitle}
              calendarEvent={calendarEvent}
            />
          </>
        ) : (
          <HeaderControlsSkeleton />
        )
      }
    >
      {!showsLiveInsights && <MeetingMediaMeetingPagePreview meetingId={meeting.id} serverVideoUrl={meeting.pre_signed_media_url} />}
      <SpeakerNamesExtensionBanner meetingId={meeting.id} />
      {showsLiveInsights ? (
        <LiveInsightAgentPage model={tab.assist} />
      ) : (
        <MeetingTabContent {...tab.notesArea}>{renderContent()}</MeetingTabContent>
      )}
    </MeetingDetailShell>
  )
}

/** The header's controls come all at once, when what they show has stood still for a moment, and then they stay. */
function useReveal(isReady: boolean): boolean {
  // Goes from false to true once and is never set back, so a later refetch cannot bring the
  // skeleton back through this flag.
  const [isRevealed, setIsRevealed] = useState(false)
  useEffect(() => {
    if (!isReady) return
    const timer = setTimeout(() => setIsRevealed(true), HEADER_CONTROLS_REVEAL_DELAY_MS)
    // Cancels the pending reveal when readiness drops or the page unmounts. Ready at 0 ms, not
    // ready at 150 and ready again at 300 gives a reveal at 500, not at 200.
    return () => clearTimeout(timer)
  }, [isReady])
  return isRevealed
}

/**
 * Resolves only once the backend has taken the title. In both failing cases the user is told first
 * and the promise then rejects, so the caller can tell that nothing was saved.
 */
async function saveMeetingTitle(meetingId: string, title: string): Promise<void> {
  // A title of nothing but spaces counts as empty and never reaches the backend.
  if (!title.trim()) {
    toast({ title: translate('desktop:meeting.titleMissing', 'Please add a title to your meeting'), variant: 'destructive' })
    throw new Error('Title cannot be empty')
  }
  try {
    await renameMeeting(meetingId, title)
  } catch (error) {
    tellUnsavedTitle()
    // Without this rethrow the code would go on to list a title that was not saved.
    throw error
  }
  // Comes after the rename, so the recently viewed list takes over the new title only when it was
  // accepted. For " Plan " the rename gets the text as typed, while the list gets "Plan".
  // `getState` is used because this runs outside a component, where the store's hook cannot be
  // called.
  useRecentlyViewedMeetingsStore.getState().addMeeting({ id: meetingId, title: title.trim() })
}
