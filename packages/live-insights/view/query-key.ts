export const LIVE_INSIGHT_AGENT_VIEW_QUERY = 'live-insight-agent-view'

/** A meeting's view is never shared between backends or people. */
export interface ViewIdentity {
  sourceId: string
  organizationId: string
  userId: string
  meetingId: string
}

export type ViewQueryKey = ReturnType<typeof liveInsightAgentViewQueryKey>

/** Where the query cache holds a meeting's view, or null while there is none to show. */
export function liveInsightAgentViewQueryKey({ sourceId, organizationId, userId, meetingId }: ViewIdentity) {
  return [LIVE_INSIGHT_AGENT_VIEW_QUERY, sourceId, organizationId, userId, meetingId] as const
}

/** The key of the one sync that feeds this query. */
export function liveViewSyncKey(queryKey: ViewQueryKey): string {
  return JSON.stringify(queryKey)
}
