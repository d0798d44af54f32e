import { DockedRecordingWidgetSurface } from './docked-recording-widget-surface.tsx'
import { MeetingTranscriptPanel } from './meeting-transcript-panel.tsx'
import { useWidgetExpansion } from './use-widget-expansion.ts'
import { resolveWidgetPresentation } from './widget-presentation.ts'
import type { WidgetStateOf } from './widget-state.ts'

/** The meeting is over and is not the user's to go on with: there is only its transcript to read. */
export function PastState({ state }: { state: WidgetStateOf<'past-unfinalized' | 'past-finalized'> }) {
  const { collapse, ...expansion } = useWidgetExpansion(state.meetingId)
  return (
    <DockedRecordingWidgetSurface {...expansion} markState={resolveWidgetPresentation(state).markState}>
      <MeetingTranscriptPanel
        meetingId={state.meetingId}
        emptyLabel={state.kind === 'past-finalized' ? 'No transcript available' : 'No transcript captured'}
        onMinimize={collapse}
      />
    </DockedRecordingWidgetSurface>
  )
}
