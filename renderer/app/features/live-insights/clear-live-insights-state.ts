/*
 * Clears the syncs, the cached views, the capture and the seen signatures in one call.
 */
import type { QueryClient } from '@tanstack/react-query'
import { LIVE_INSIGHT_AGENT_VIEW_QUERY } from '#packages/live-insights/index.ts'
import { liveInsightAgentCapture } from '../recording/capture-reports/live-insight-agent-capture.ts'
import { useAgentItemSeenStore } from './agent-item-seen-store.ts'
import { clearLiveViewSyncs } from './following/live-view-syncs.ts'

/** Stops the live insights and forgets them. */
export function clearLiveInsightsState(queryClient: QueryClient): void {
  clearLiveViewSyncs()
  // The key is matched as a prefix, so every cached view goes, whatever else its key holds.
  queryClient.removeQueries({ queryKey: [LIVE_INSIGHT_AGENT_VIEW_QUERY] })
  liveInsightAgentCapture.clear()
  useAgentItemSeenStore.getState().reset()
}
