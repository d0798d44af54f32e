import { useCaptureState } from '../recording/state/use-capture-state.ts'
import { useLiveInsightAgentView, type LiveInsightAgentModel } from './use-live-insight-agent-view.ts'

/** The live insights of a meeting; null when it has none. Only a meeting that is being recorded offers them before they have come. */
export function useMeetingAssist(meetingId: string | null): LiveInsightAgentModel | null {
  const model = useLiveInsightAgentView(meetingId)
  const { isRecording, isStarting } = useCaptureState(meetingId)
  return model?.status === 'loading' && !isRecording && !isStarting ? null : model
}
