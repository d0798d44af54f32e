import type { AgentViewTransport } from '../transport/agent-view-transport.ts'
import type { AgentItem, AgentViewEnvelope, ItemActionResult } from '../view/agent-view.ts'
import type { ViewVersion } from '../view/view-version.ts'
import { ACTION_TARGET, type ItemAction } from '../view/vocabulary.ts'

export type ActionOutcome =
  | {
      /** "changed": somebody else was first, with something else. */
      kind: 'applied' | 'changed'
      item: AgentItem | null
      viewVersion: ViewVersion | null
      /** This very review moved the view on. After a refusal it was somebody else's change, which may have touched other items too. */
      isOwnChange: boolean
    }
  | { kind: 'not_found' | 'forbidden' | 'failed' }

/** Why a review did not go through as asked. */
export type NoticeKind = Exclude<ActionOutcome['kind'], 'applied'>

interface Review {
  transport: Pick<AgentViewTransport, 'act'>
  meetingId: string
  /** As the user sees it: the review holds only for that version of the item. */
  view: AgentViewEnvelope
  itemId: string
  action: ItemAction
}

/** Never fails. */
export async function sendItemAction({ transport, meetingId, view, itemId, action }: Review): Promise<ActionOutcome> {
  const item = findViewItem(view, itemId)
  if (!item) return { kind: 'not_found' }
  try {
    return interpretActionResult(await transport.act({ meetingId, itemId, action, expectedVersion: item.version }), action)
  } catch {
    return { kind: 'failed' }
  }
}

export function interpretActionResult({ ok, item, error, view_version }: ItemActionResult, action: ItemAction): ActionOutcome {
  const answer = { item, viewVersion: view_version ?? null, isOwnChange: ok }
  if (ok) return { kind: 'applied', ...answer }
  if (item && (error === 'version_conflict' || error === 'invalid_transition')) {
    return { kind: item.review_status === ACTION_TARGET[action] ? 'applied' : 'changed', ...answer }
  }
  return { kind: error === 'not_found' || error === 'forbidden' ? error : 'failed' }
}

export function findViewItem({ agents }: AgentViewEnvelope, itemId: string): AgentItem | undefined {
  return agents.flatMap(({ slots }) => slots.flatMap(({ items }) => items)).find(({ id }) => id === itemId)
}

/** The same view where it lacks the item, or has a newer state of it. */
export function replaceViewItem(view: AgentViewEnvelope, item: AgentItem): AgentViewEnvelope {
  const current = findViewItem(view, item.id)
  if (!current || current.version > item.version) return view
  const agents = view.agents.map((agent) => ({
    ...agent,
    slots: agent.slots.map((slot) => ({ ...slot, items: slot.items.map((other) => (other.id === item.id ? item : other)) }))
  }))
  return { ...view, agents }
}
