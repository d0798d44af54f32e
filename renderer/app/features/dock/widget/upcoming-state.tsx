import dayjs from 'dayjs'
import { Minus, Play } from 'lucide-react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useRecordingObstacle } from '../../recording/starting/use-recording-obstacle.ts'
import { useStartCalendarEventRecording } from '../../recording/starting/use-start-calendar-event-recording.ts'
import { useCaptureState } from '../../recording/state/use-capture-state.ts'
import { PanelButton } from '../controls/panel-button.tsx'
import { DockedRecordingWidgetSurface } from './docked-recording-widget-surface.tsx'
import { useWidgetExpansion } from './use-widget-expansion.ts'
import { resolveWidgetPresentation } from './widget-presentation.ts'
import type { WidgetStateOf } from './widget-state.ts'

/** The meeting is still to come or has just begun, and nothing records it yet. */
export function UpcomingState({ state }: { state: WidgetStateOf<'upcoming'> }) {
  const { meetingId, title } = state
  const { markState, compactAction } = resolveWidgetPresentation(state)
  const { collapse, ...expansion } = useWidgetExpansion(meetingId)
  const { startRecordingAndNavigate } = useStartCalendarEventRecording()
  const { isStarting } = useCaptureState(meetingId)
  const disabledReason = useRecordingObstacle()
  const action = {
    label: compactAction === 'start-early' ? 'Start early' : 'Start recording',
    icon: Play,
    showLabel: true,
    disabled: isStarting || disabledReason !== undefined,
    disabledReason,
    onClick: () => detach(startRecordingAndNavigate(meetingId, title, 'dock'), 'start the recording')
  }
  return (
    <DockedRecordingWidgetSurface
      {...expansion}
      markState={markState}
      compactAction={action}
      statusLabel={disabledReason}
      panelHeight={null}
    >
      <UpcomingWidgetPanel
        title={title}
        startsLabel={`Starts at ${dayjs(state.startsAtIso).format('h:mm A')}`}
        metaLabel={formatDayAndLength(state)}
        onMinimize={collapse}
      />
    </DockedRecordingWidgetSurface>
  )
}

function formatDayAndLength({ startsAtIso, endsAtIso }: WidgetStateOf<'upcoming'>): string {
  const start = dayjs(startsAtIso)
  const day = start.isSame(dayjs(), 'day') ? 'Today' : start.format('ddd, MMM D')
  const minutes = dayjs(endsAtIso).diff(start, 'minute')
  return minutes > 0 ? `${day} · ${minutes} min` : day
}

interface UpcomingWidgetPanelProps {
  title: string
  startsLabel: string
  metaLabel: string
  onMinimize: () => void
}

function UpcomingWidgetPanel({ title, startsLabel, metaLabel, onMinimize }: UpcomingWidgetPanelProps) {
  return (
    <div>
      <div className="flex min-h-11 items-center gap-2 border-b border-light pr-3 pl-4">
        <p className="own-direction min-w-0 flex-1 truncate text-left text-sm font-medium">{title}</p>
        <PanelButton icon={Minus} label="Minimize recording widget" onClick={onMinimize} />
      </div>
      <div className="space-y-0.5 px-4 py-3">
        <p className="text-small font-medium">{startsLabel}</p>
        <p className="text-x-small text-secondary">{metaLabel}</p>
      </div>
    </div>
  )
}
