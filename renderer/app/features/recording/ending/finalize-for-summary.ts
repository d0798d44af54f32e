import { useFinalizationStore } from '../state/finalization-store.ts'
import { useSummaryGenerationStore } from '../summaries/summary-generation-store.ts'
import { runFinalizationFlow, type Finalization } from './run-finalization-flow.ts'

/**
 * Finishes a meeting whose summary was asked for at this time, and tells whether one is going to come. When none is, the request is
 * withdrawn, so that the user can ask again.
 */
export async function finalizeForSummary(finalization: Finalization, requestedAt: number | undefined): Promise<boolean> {
  const { meetingId } = finalization
  const { beginFinalizing, endFinalizing } = useFinalizationStore.getState()
  let isComing = false
  // No resuming meanwhile: the meeting would be completed under the new recording.
  beginFinalizing(meetingId)
  try {
    const { hasTranscript } = await runFinalizationFlow(finalization)
    isComing = hasTranscript !== false
    return isComing
  } finally {
    if (!isComing && requestedAt !== undefined) useSummaryGenerationStore.getState().clearRequested(meetingId, requestedAt)
    endFinalizing(meetingId)
  }
}
