import type { RecordingMarkState } from '../controls/recording-mark.tsx'
import type { RecordingWidgetState } from './widget-state.ts'

/** How a state of the widget shows in its compact controls. */
interface WidgetPresentation {
  markState: RecordingMarkState
  compactAction: 'start-early' | 'start-recording' | 'stop-recording' | 'resume-recording' | null
  actionPending: boolean
}

export function resolveWidgetPresentation(state: RecordingWidgetState): WidgetPresentation {
  switch (state.kind) {
    case 'upcoming':
      return policy('idle', state.timing === 'far' ? 'start-early' : 'start-recording')
    case 'live':
      if (!state.isStarting) return policy('live', 'stop-recording')
      return policy('live', state.startingAction === 'start' ? 'start-recording' : 'resume-recording', true)
    case 'suspended':
      return policy('paused', 'resume-recording')
    case 'past-unfinalized':
      return policy('paused', null)
    case 'past-finalized':
    case 'hidden':
      return policy('idle', null)
  }
}

function policy(markState: RecordingMarkState, compactAction: WidgetPresentation['compactAction'], actionPending = false) {
  return { markState, compactAction, actionPending }
}
