import type { QueryClient } from '@tanstack/react-query'
import {
  liveViewSyncKey,
  replaceViewItem,
  sendItemAction,
  type ActionOutcome,
  type AgentViewEnvelope
} from '#packages/live-insights/index.ts'
import type { LiveViewLease } from './acquire-live-view-sync.ts'
import { latestViews } from './live-view-syncs.ts'

/** Sends a review and brings the view up to its answer. It never fails. */
export async function reviewItem(
  review: Parameters<typeof sendItemAction>[0],
  { sync, queryKey }: LiveViewLease,
  queryClient: QueryClient
): Promise<ActionOutcome['kind']> {
  const outcome = await sendItemAction(review)
  // Without an answer, the change may have been made all the same.
  if (outcome.kind === 'failed') sync.noteItemAction({ viewVersion: null, isPatched: false })
  if (!('item' in outcome)) return outcome.kind

  const { item, viewVersion, isOwnChange } = outcome
  sync.noteItemAction({ viewVersion, isPatched: isOwnChange && item !== null })
  if (item) {
    const key = liveViewSyncKey(queryKey)
    const latest = latestViews.get(key)
    if (latest) latestViews.set(key, replaceViewItem(latest, item))
    queryClient.setQueryData<AgentViewEnvelope | null>(queryKey, (view) => view && replaceViewItem(view, item))
  }
  return outcome.kind
}
