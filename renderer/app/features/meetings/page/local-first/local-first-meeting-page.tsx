/*
 * Assembles the page of a note that is drafted on this device before its meeting exists. The
 * draft's snapshot is the starting point: its meeting id is null at first, and once it is there
 * the followed record, the note id and the summary build on it in turn. Title and tabs combine the
 * draft with what has arrived from the backend. The parts that need a meeting join the page one by
 * one, each as soon as its own data is there.
 */
import { Calendar } from 'lucide-react'
import { useState } from 'react'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { LiveInsightAgentPage } from '../../../live-insights/live-insight-agent-page.tsx'
import { MeetingMediaMeetingPagePreview } from '../../../media/playback/meeting-media-meeting-page-preview.tsx'
import { RoomForSourceQuestion } from '../../../media/picker/room-for-source-question.tsx'
import { noteIdOf } from '../../../meeting-records/meeting-relationship-fields.ts'
import { useMeetingNoteCollaborationLifecycle } from '../../../notes/documents/use-meeting-note-collaboration-lifecycle.ts'
import { DEFAULT_LOCAL_NOTE_TITLE } from '../../../notes/drafts/draft-title.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { useDraftFacts } from '../../../notes/drafts/use-draft-facts.ts'
import { useLocalNoteDraftLifecycle } from '../../../notes/drafts/use-local-note-draft-lifecycle.ts'
import { LocalFirstNoteEditor } from '../../../notes/editing/local-first-note-editor.tsx'
import { NoteAhead } from '../../../notes/editing/note-ahead.tsx'
import { useWordsOnDevice } from '../../../notes/editing/words-on-device.ts'
import { hasCompletedSummaryGeneration } from '../../../recording/summaries/summary-progress.ts'
import { ActionsDropdown } from '../../actions/actions-dropdown.tsx'
import { EditableMeetingAssociationsList } from '../../context/editable-meeting-associations-list.tsx'
import { EditableInlineText } from '../../header/editable-inline-text.tsx'
import type { SummaryCopySource } from '../../summary/summary-copy-source.ts'
import { TabSummary } from '../../summary/tab-summary.tsx'
import { useMeetingSummary, useSummaryRequest } from '../../summary/use-meeting-summary.ts'
import { MeetingContentSwitcher } from '../../tabs/meeting-content-switcher.tsx'
import { getActiveAnalysisStage } from '../../tabs/meeting-stage.ts'
import { MeetingTabContent } from '../../tabs/meeting-tab-content.tsx'
import { GroupedMeetingControls } from '../grouped-meeting-controls.tsx'
import { MEETING_TITLE_CLASS_NAME, MeetingDetailShell } from '../meeting-detail-shell.tsx'
import { RestoreFailedNotice } from '../page-notice.tsx'
import { useFollowedMeeting } from '../use-followed-meeting.ts'
import { useRememberViewedMeeting } from '../use-remember-viewed-meeting.ts'
import { NotRecordingNotice } from './not-recording-notice.tsx'
import { useDraftTabs } from './use-draft-tabs.ts'
import { useDraftTitle } from './use-draft-title.ts'
import { useHandOver } from './use-hand-over.ts'
import { useProvisioning } from './use-provisioning.ts'
import { useWaitForNote } from './use-wait-for-note.ts'

/**
 * Applies only while a requested summary is unfinished; see the polling function below.
 */
const SUMMARY_POLL_INTERVAL_MS = 1_000

/**
 * The page of a note that began on this device. The user types at once, and the meeting, its recording and all that the backend adds
 * come about around the editor, which keeps its place in the tree throughout.
 */
export function LocalFirstMeetingPage({ draft }: { draft: LocalNoteDraft }) {
  const snapshot = useDraftFacts(draft)
  // Null until the note has a meeting. Hooks may not be called conditionally, so the ones below
  // run with null too and have to cope with it.
  const { meetingId } = snapshot
  // Until the kept draft is restored, and also when that fails, neither the title nor the text may
  // be edited, because what would be on the screen is not yet the note.
  const isEditable = snapshot.isHydrated && !snapshot.hydrationFailed
  useLocalNoteDraftLifecycle(draft)
  // The outcome is used twice further down: hasJustBegun brings up the question about the source,
  // and the whole of it feeds the notice that nothing is being recorded.
  const provisioning = useProvisioning(draft, snapshot)
  useHandOver(draft, meetingId)
  useWordsOnDevice(meetingId)

  const { meeting, record, refetch } = useFollowedMeeting(meetingId, { freshlyCreated: meetingId !== null })
  // The note id comes from the meeting's record and not from the draft, so it arrives later than
  // the meeting id.
  const noteId = noteIdOf(record)
  // The wait is on exactly in the gap between the two ids: there is a meeting, but its record
  // names no note yet. It is handed refetch, so that the record can be loaded anew.
  useWaitForNote(draft, meetingId !== null && !noteId, refetch)
  useMeetingNoteCollaborationLifecycle(noteId)

  // The title shown is worked out from the draft, its snapshot and the meeting together. The
  // header and the list of associations both save through saveTitle, so that there is one way for
  // a title to change.
  const { displayTitle, saveTitle } = useDraftTitle(draft, snapshot, meeting)
  useRememberViewedMeeting(meetingId, displayTitle, 'desktop')

  // Undefined as long as no summary has been asked for, which also keeps the polling below
  // switched off.
  const request = useSummaryRequest(meetingId)
  const summary = useMeetingSummary({
    meetingId,
    meeting,
    noteId,
    // Gives 1000 while a request is open and the views do not yet show it completed, and false
    // otherwise, which means no polling. The check is made against this very request, so a summary
    // from an earlier one does not end the polling.
    pollingIntervalMs: (noteViews) =>
      request !== undefined && !hasCompletedSummaryGeneration(noteViews, request) && SUMMARY_POLL_INTERVAL_MS
  })
  // TabSummary reports what can be copied and the actions menu in the top bar uses it. The two are
  // siblings in the tree, so the value is held here.
  const [summaryCopySource, setSummaryCopySource] = useState<SummaryCopySource | null>(null)
  // Which tabs there are depends on the summary too, so this has to follow useMeetingSummary.
  const tab = useDraftTabs(draft, snapshot, summary)
  // Live insights take the full width and height of the shell, and the media preview gives way to
  // them.
  const showsLiveInsights = tab.value === 'live-insights'

  // Each part waits for its own data: the actions menu for the meeting, the privacy controls and
  // associations for the record, the media preview and summary for the meeting id. Before the
  // title can be edited, an empty box of fixed height stands there. The notes area is rendered
  // whatever the tab and only told whether it is active, so switching tabs does not unmount the
  // editor. The switcher is keyed by the draft's id until there is a meeting, and is left out when
  // there is just one tab.
  return (
    <MeetingDetailShell
      wide={showsLiveInsights}
      fillContent={showsLiveInsights}
      topBarActions={
        meeting && (
          <ActionsDropdown
            meetingId={meeting.id}
            meeting={meeting}
            isPastMeeting={false}
            allowMeetingPrep={false}
            hasGeneratedSummary={summary.hasGeneratedSummary}
            isSummaryActive={tab.value === 'summary' && !summary.isBeingWritten}
            summaryCopySource={summaryCopySource}
          />
        )
      }
      groupedControls={record && <GroupedMeetingControls record={record} onUpdate={() => detach(refetch(), 'load the meeting')} />}
      title={
        isEditable ? (
          <EditableInlineText
            value={displayTitle}
            onSave={saveTitle}
            placeholder={DEFAULT_LOCAL_NOTE_TITLE}
            className={MEETING_TITLE_CLASS_NAME}
          />
        ) : (
          <div className="h-8" />
        )
      }
      controls={
        <>
          {tab.tabs.length > 1 && (
            <MeetingContentSwitcher noteOf={meetingId ?? draft.draftId} tabs={tab.tabs} value={tab.value} onChange={tab.choose} />
          )}
          {record ? (
            <EditableMeetingAssociationsList meeting={record} relatedRecords={record.related_records} onTitleSave={saveTitle} />
          ) : (
            <CreationTimeChip createdAt={snapshot.createdAt} />
          )}
        </>
      }
    >
      {provisioning.hasJustBegun && <RoomForSourceQuestion />}
      {isEditable && <NotRecordingNotice {...provisioning} />}
      {meetingId && !showsLiveInsights && (
        <MeetingMediaMeetingPagePreview meetingId={meetingId} serverVideoUrl={meeting?.pre_signed_media_url} />
      )}
      {showsLiveInsights && <LiveInsightAgentPage model={tab.assist} />}
      {meetingId && tab.hasSummaryTab && (
        <MeetingTabContent isActive={tab.value === 'summary'}>
          <TabSummary
            meetingId={meetingId}
            noteId={noteId}
            noteViews={summary.noteViews}
            isAnalyzing={summary.isBeingWritten}
            analysisStage={getActiveAnalysisStage(meeting)}
            isActive={tab.value === 'summary'}
            onCopySourceChange={setSummaryCopySource}
          />
        </MeetingTabContent>
      )}
      <MeetingTabContent isActive={tab.value === 'notes'} {...tab.notesArea}>
        {/* What a colleague has added can make the note read-only here. */}
        <NoteAhead noteOf={tab.value === 'notes' ? meetingId : null}>
          {isEditable && <LocalFirstNoteEditor draft={draft} noteId={noteId} isActive={tab.value === 'notes'} />}
        </NoteAhead>
        {snapshot.hydrationFailed && <RestoreFailedNotice onRetry={() => detach(draft.retryHydration(), 'restore a note')} />}
      </MeetingTabContent>
    </MeetingDetailShell>
  )
}

/**
 * Takes the place of the associations until the record has loaded. Date and time follow the
 * device's locale and time zone.
 */
function CreationTimeChip({ createdAt }: { createdAt: number }) {
  return (
    <span className="flex h-8 items-center gap-1.5 rounded-control border px-2.5 text-table-cell text-secondary">
      <Calendar aria-hidden className="size-3.5" />
      {new Date(createdAt).toLocaleString(undefined, { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })}
    </span>
  )
}
