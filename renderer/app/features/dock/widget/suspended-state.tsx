import { Play } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useMeetingTranscript } from '../../meeting-records/use-meeting-transcript.ts'
import { typeInto } from '../../notes/editing/type-ahead.ts'
import { useLiveTranscriptEntries } from '../../recording/live-entries/use-live-transcript-entries.ts'
import { useAdhocRecordingState } from '../../recording/starting/use-adhoc-recording-state.ts'
import { isFinalizingMeeting, useFinalizationStore } from '../../recording/state/finalization-store.ts'
import type { CompactControlAction } from '../controls/unified-compact-controls.tsx'
import { DockedRecordingWidgetSurface } from './docked-recording-widget-surface.tsx'
import { MeetingTranscriptPanel } from './meeting-transcript-panel.tsx'
import { useWidgetExpansion } from './use-widget-expansion.ts'
import { resolveWidgetPresentation } from './widget-presentation.ts'
import type { WidgetStateOf } from './widget-state.ts'

const SUMMARIZING: CompactControlAction = {
  label: 'Summarizing',
  icon: Play,
  showLabel: true,
  loading: true,
  disabled: true,
  disabledReason: 'Generating summary…'
}

/** The recording has stopped and can go on. */
export function SuspendedState({ state }: { state: WidgetStateOf<'suspended'> }) {
  const { meetingId, title } = state
  const { collapse, ...expansion } = useWidgetExpansion(meetingId)
  const { startRecording } = useAdhocRecordingState(meetingId, 'adhoc', title)
  const { entries } = useLiveTranscriptEntries(meetingId)
  const { sentences } = useMeetingTranscript(meetingId)
  const isFinalizing = useFinalizationStore((finalizations) => isFinalizingMeeting(finalizations, meetingId))
  function resume(): void {
    detach(startRecording(), 'resume the recording')
    typeInto(meetingId)
  }
  // Without its label, a play icon beside a waveform would promise to play the recording.
  const resumeAction = { label: 'Resume', icon: Play, showLabel: true, onClick: resume }
  return (
    <DockedRecordingWidgetSurface
      {...expansion}
      markState={resolveWidgetPresentation(state).markState}
      compactAction={isFinalizing ? SUMMARIZING : resumeAction}
      showTranscriptLabel={entries.length + sentences.length > 0}
    >
      <MeetingTranscriptPanel
        meetingId={meetingId}
        hasLiveLines
        emptyLabel={translate('desktop:suspendedState.noTranscript', 'No transcript captured')}
        onMinimize={collapse}
      />
    </DockedRecordingWidgetSurface>
  )
}
