import { useFinalizationStore } from '../state/finalization-store.ts'
import { useSummaryGenerationStore } from '../summaries/summary-generation-store.ts'
import { runFinalizationFlow, type Finalization } from './run-finalization-flow.ts'

/** Finishes a meeting whose summary was asked for at this time. When none is going to come, that is withdrawn, so that the user can ask again. */
export async function finalizeForSummary(finalization: Finalization, requestedAt: number | undefined): Promise<void> {
  const { meetingId } = finalization
  const { beginFinalizing, endFinalizing } = useFinalizationStore.getState()
  let isComing = false
  // No resuming meanwhile: the meeting would be completed under the new recording.
  beginFinalizing(meetingId)
  try {
    const { hasTranscript } = await runFinalizationFlow(finalization)
    isComing = hasTranscript !== false
  } finally {
    if (!isComing && requestedAt !== undefined) useSummaryGenerationStore.getState().clearRequested(meetingId, requestedAt)
    endFinalizing(meetingId)
  }
}
