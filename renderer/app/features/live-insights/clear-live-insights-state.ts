/** @unbuilt Only holds the place of live insights, but for what the user has seen of them. */

import type { QueryClient } from '@tanstack/react-query'
import { liveInsightAgentCapture } from '../recording/capture-reports/live-insight-agent-capture.ts'
import { useAgentItemSeenStore } from './agent-item-seen-store.ts'
import { useInsightSeenStore } from './insight-seen-store.ts'

/** Stops the live insights and forgets them. */
export function clearLiveInsightsState(_queryClient: QueryClient): void {
  liveInsightAgentCapture.clear()
  useAgentItemSeenStore.getState().reset()
  useInsightSeenStore.getState().reset()
}
