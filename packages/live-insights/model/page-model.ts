/*
 * Builds the page's model of a meeting from the backend's view. Each agent goes by its layout to
 * checklistAgent or feedAgent, and both have itemView prepare the items before sorting them. A
 * checklist slot takes its state from the first item after the sort, and the agent's counts come
 * from those slot states. A feed has one list across its slots, from which the review groups and
 * the change signature are drawn. Nothing is kept between calls, and the response is not changed.
 */
import type { AgentItem, AgentSlot, AgentViewEnvelope, LiveInsightAgent } from '../view/agent-view.ts'
import { AGENT_STATUSES, oneOf, SETTLED, STATE_RANK, type AgentStatus, type SlotState } from '../view/vocabulary.ts'
import { fieldView, itemView, type FieldView, type ItemView } from './item-view.ts'

interface AgentBase {
  key: string
  title: string
  playbook: { name: string; version: number }
  status: AgentStatus
}

interface SlotBase {
  key: string
  label: string
  description: string | null
}

export interface ChecklistSlot extends SlotBase {
  kind: 'single' | 'list'
  hasStates: boolean
  /** The state of the slot's best item. */
  state: SlotState | null
  fields: FieldView[]
  /** The best first. */
  items: ItemView[]
}

export interface ChecklistAgent extends AgentBase {
  layout: 'checklist'
  slots: ChecklistSlot[]
  /**
   * Slots with states, including those whose state is "missing"; a slot without states doesn't
   * count.
   */
  trackedCount: number
  settledCount: number
}

export interface FeedAgent extends AgentBase {
  layout: 'feed'
  slots: SlotBase[]
  /** The oldest first, here and in the three groups. */
  items: ItemView[]
  open: ItemView[]
  resolved: ItemView[]
  dismissed: ItemView[]
  /**
   * The last of the open items, or null when none is open.
   */
  latestOpen: ItemView | null
  /** Changes when an item comes, goes or says something else. */
  changeSignature: string
}

type AgentModel = ChecklistAgent | FeedAgent

/** A meeting's view as the page shows it. */
export interface LiveInsightAgentsView {
  meetingId: string
  isLive: boolean
  revision: number
  canEdit: boolean
  agents: AgentModel[]
}

export function selectLiveInsightAgentsView(response: AgentViewEnvelope | null | undefined): LiveInsightAgentsView | null {
  if (!response) return null
  const canEdit = response.viewer.can_edit
  const agents = response.agents.flatMap<AgentModel>((agent) => {
    if (agent.layout === 'checklist') return checklistAgent(agent, canEdit)
    // An agent with any other layout yields an empty list, which flatMap drops, so the page gets
    // only agents that it can lay out.
    return agent.layout === 'feed' ? feedAgent(agent, canEdit) : []
  })
  return { meetingId: response.meeting_id, isLive: response.is_live, revision: response.revision, canEdit, agents }
}

export function isChecklistAgent(agent: AgentModel): agent is ChecklistAgent {
  return agent.layout === 'checklist'
}

export function isFeedAgent(agent: AgentModel): agent is FeedAgent {
  return agent.layout === 'feed'
}

export function liveInsightAgentPageLayout({ agents }: LiveInsightAgentsView): 'checklist' | 'feed' {
  // One checklist agent with at least one slot decides it. A checklist without slots leaves the
  // page a feed.
  return agents.some((agent) => isChecklistAgent(agent) && agent.slots.length > 0) ? 'checklist' : 'feed'
}

function agentBase({ agent, title, playbook, status }: LiveInsightAgent): AgentBase {
  // A status outside the vocabulary is shown as "active".
  return { key: agent, title, playbook, status: oneOf(AGENT_STATUSES, status) ?? 'active' }
}

function slotBase({ key, name, description }: AgentSlot): SlotBase {
  return { key, label: name, description: description?.trim() || null }
}

function checklistAgent(agent: LiveInsightAgent, canEdit: boolean): ChecklistAgent {
  const slots = agent.slots.map((slot, index) => checklistSlot(slot, index, canEdit))
  // A null state turns into an empty list and disappears. With states "confirmed", "missing" and
  // null, two are tracked.
  const states = slots.flatMap(({ state }) => state ?? [])
  const settledCount = states.filter((state) => SETTLED.includes(state)).length
  return { ...agentBase(agent), layout: 'checklist', slots, trackedCount: states.length, settledCount }
}

function checklistSlot(slot: AgentSlot, index: number, canEdit: boolean): ChecklistSlot {
  // The map makes a new array, so the sort leaves the response's own items in place. The slot's
  // state below relies on this order.
  const items = slot.items.map((item) => itemView(slot, index, item, canEdit)).sort(strongestThenNewest)
  return {
    ...slotBase(slot),
    kind: slot.kind === 'single' ? 'single' : 'list',
    hasStates: slot.has_states,
    state: slot.has_states ? (items[0]?.state ?? 'missing') : null,
    fields: slot.fields.map((field) => fieldView(field)),
    items
  }
}

function strongestThenNewest(one: ItemView, other: ItemView): number {
  // A difference in rank decides; at 0 the higher entry comes first. Entries 1 and 2 of equal rank
  // end up as 2, 1.
  return rankOf(other) - rankOf(one) || other.entry - one.entry
}

function rankOf({ state }: ItemView): number {
  // In a slot without states all items have rank 0, so they are ordered by entry alone.
  return state ? STATE_RANK[state] : 0
}

function feedAgent(agent: LiveInsightAgent, canEdit: boolean): FeedAgent {
  // The sort is stable, so what is equal in both stays in the order of the slots.
  const items = agent.slots
    .flatMap((slot, index) => slot.items.map((item) => ({ at: createdAt(item), view: itemView(slot, index, item, canEdit) })))
    .sort((one, other) => one.at - other.at || one.view.entry - other.view.entry)
    .map(({ view }) => view)
  // An item with no review status, or with one that isn't known, counts as open and so still shows
  // up for review.
  const open = items.filter(({ reviewStatus }) => (reviewStatus ?? 'open') === 'open')
  return {
    ...agentBase(agent),
    layout: 'feed',
    slots: agent.slots.map(slotBase),
    items,
    open,
    resolved: items.filter(({ reviewStatus }) => reviewStatus === 'resolved'),
    dismissed: items.filter(({ reviewStatus }) => reviewStatus === 'dismissed'),
    latestOpen: open.at(-1) ?? null,
    changeSignature: signatureOfItems(items)
  }
}

/**
 * The order of the items matters too: the same items in another order give another signature. A
 * review leaves it alone, since contentSignature doesn't hold the status.
 */
export function signatureOfItems(items: ItemView[]): string {
  return items.map(({ id, contentSignature }) => `${id}:${contentSignature}`).join('|')
}

function createdAt({ created_at }: AgentItem): number {
  const time = Date.parse(created_at)
  // Puts items with an unreadable time after the dated ones. NaN would make the time difference
  // useless, and such items would be compared with dated ones by entry instead.
  return Number.isNaN(time) ? Number.MAX_SAFE_INTEGER : time
}
