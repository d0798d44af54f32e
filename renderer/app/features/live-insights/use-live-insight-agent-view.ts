import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import {
  LIVE_INSIGHT_AGENT_VIEW_QUERY,
  selectLiveInsightAgentsView,
  type AgentViewEnvelope,
  type ItemAction,
  type LiveInsightAgentsView,
  type NoticeKind
} from '#packages/live-insights/index.ts'
import { useLatestCallback } from '#packages/ui/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { reviewItem } from './following/review-item.ts'
import { useLiveInsightAgentBackend } from './following/use-live-insight-agent-backend.ts'
import { useLiveInsightsSource } from './following/use-live-insights-source.ts'
import { useLiveViewSync, viewQueryKeyOf } from './following/use-live-view-sync.ts'

/** The reviews in flight, by item id. */
type PendingActions = ReadonlyMap<string, ItemAction>

/** What the agents that follow a meeting have found so far, and the way to review it. */
export interface LiveInsightAgentModel {
  /** "early" when nobody had recorded the meeting yet: a recording brings the agents. */
  status: 'loading' | 'early' | 'ready'
  view: LiveInsightAgentsView | null
  pending: PendingActions
  /** Why the last review did not go through. */
  notice: NoticeKind | null
  reconnecting: boolean
  act(itemId: string, action: ItemAction): void
  dismissNotice(): void
}

interface PendingAction {
  meetingId: string
  itemId: string
  action: ItemAction
}

const NO_PENDING: PendingActions = new Map()
const NO_VIEW_KEY = [LIVE_INSIGHT_AGENT_VIEW_QUERY, 'none']

/** Null where there is nothing to show. */
export function useLiveInsightAgentView(meetingId: string | null): LiveInsightAgentModel | null {
  const queryClient = useQueryClient()
  const source = useLiveInsightsSource()
  const backend = useLiveInsightAgentBackend(meetingId, source)
  const wanted = { backend, meetingId, ...source }
  const synced = useLiveViewSync(wanted)
  const queryKey = viewQueryKeyOf(wanted)
  // Only the sync writes this query.
  const { data } = useQuery<AgentViewEnvelope | null>({ queryKey: queryKey ?? NO_VIEW_KEY, queryFn: skipToken })
  const view = useMemo(() => selectLiveInsightAgentsView(data), [data])

  // A review may end after the page has moved on to another meeting.
  const [allPending, setAllPending] = useState<PendingAction[]>([])
  const [notice, setNotice] = useState<{ meetingId: string; kind: NoticeKind }>()
  // Unlike that list, it knows of a click before the next one comes.
  const [itemsInFlight] = useState(() => new Set<string>())
  const pending = useMemo(
    () => new Map(allPending.filter((one) => one.meetingId === meetingId).map(({ itemId, action }) => [itemId, action])),
    [allPending, meetingId]
  )

  async function review(itemId: string, action: ItemAction): Promise<void> {
    const shown = synced && queryClient.getQueryData<AgentViewEnvelope | null>(synced.lease.queryKey)
    if (!backend || !meetingId || !shown || itemsInFlight.has(itemId)) return
    itemsInFlight.add(itemId)
    setAllPending((others) => [...others, { meetingId, itemId, action }])
    setNotice(undefined)
    try {
      const kind = await reviewItem({ transport: backend.transport, meetingId, view: shown, itemId, action }, synced.lease, queryClient)
      if (kind !== 'applied') setNotice({ meetingId, kind })
    } finally {
      itemsInFlight.delete(itemId)
      setAllPending((all) => all.filter((one) => one.itemId !== itemId))
    }
  }

  const act = useLatestCallback((itemId: string, action: ItemAction) => detach(review(itemId, action), 'review an insight'))

  if (backend === null) return null
  const common = {
    view: null,
    pending: NO_PENDING,
    notice: notice?.meetingId === meetingId ? notice.kind : null,
    reconnecting: synced?.state.reconnecting ?? false,
    act,
    dismissNotice: () => setNotice(undefined)
  }
  if (data === undefined) return common.reconnecting ? null : { ...common, status: 'loading' }
  if (view?.agents.length) return { ...common, status: 'ready', view, pending }
  return view && !view.isLive ? { ...common, status: 'early' } : null
}
