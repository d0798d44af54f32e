import { useAreFeatureFlagsAwaited } from '../../base/feature-flags/use-feature-flag.ts'
import { useCaptureState } from '../recording/state/use-capture-state.ts'
import { useLiveInsightAgentView, type LiveInsightAgentModel } from './use-live-insight-agent-view.ts'

/**
 * The live insights of a meeting; null when it has none, and undefined before that is known. Only a meeting that is being recorded offers
 * them before they have come.
 */
export function useMeetingAssist(meetingId: string | null): LiveInsightAgentModel | null | undefined {
  const model = useLiveInsightAgentView(meetingId)
  const areFlagsAwaited = useAreFeatureFlagsAwaited()
  const { isRecording, isStarting } = useCaptureState(meetingId)
  if (areFlagsAwaited) return undefined
  if (isRecording || isStarting || model?.status === 'ready') return model
  return model?.status === 'loading' ? undefined : null
}
