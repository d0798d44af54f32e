/*
 * Shapes the stored records of a meeting into what the page receives. presentView sorts the items
 * into the slots of each playbook and hands them to presentItem, which finds their fields through
 * SLOT_RULES and their actions through actionsOn. The records themselves are left unchanged.
 */
import type { AgentItem, AgentViewEnvelope, ItemAction, ReviewStatus } from '#packages/live-insights/index.ts'
import type { InsightItemRecord, InsightViewRecord } from './insight-records.ts'
import { PLAYBOOKS, SLOT_RULES } from './playbooks.ts'

const ACTIONS: Record<ReviewStatus, ItemAction[]> = { open: ['resolve', 'dismiss'], resolved: ['reopen'], dismissed: ['restore'] }

export function actionsOn({ review_status }: InsightItemRecord): ItemAction[] {
  // An item without a review status offers no actions.
  return review_status ? ACTIONS[review_status] : []
}

/** A meeting's view as one person gets it. */
export function presentView(view: InsightViewRecord, items: InsightItemRecord[], canEdit: boolean): AgentViewEnvelope {
  const { meeting_id, version, is_live, analysis_state, agent_status: status, updated_at } = view
  // find is a function and no data for the page, so it is taken out of each slot. A slot without
  // items stays, with an empty list.
  const agents = PLAYBOOKS.map(({ name, title, layout, slots }) => ({
    agent: name,
    title,
    playbook: { name, version: 1 },
    layout,
    slots: slots.map(({ find: _find, ...slot }) => ({
      ...slot,
      has_states: layout === 'checklist',
      items: items.filter(({ slot_key }) => slot_key === slot.key).map((item) => presentItem(item, canEdit))
    }))
  }))
  // Without an agent status the list of agents is empty; otherwise they all share that one status.
  return {
    schema_version: 1,
    meeting_id,
    is_live,
    revision: version,
    updated_at,
    viewer: { can_edit: canEdit },
    agents: status ? agents.map((agent) => ({ ...agent, status })) : [],
    sync: { view_version: String(version), analysis_state }
  }
}

/**
 * The stored state stays "inferred" after resolving, so an item that is open again shows it again.
 */
export function presentItem(item: InsightItemRecord, canEdit: boolean): AgentItem {
  const { id, entry, finding, review_status, version, created_at, updated_at } = item
  // An item whose slot key is in no playbook is still shown, but without fields.
  const fields = SLOT_RULES.find(({ key }) => key === item.slot_key)?.fields ?? []
  return {
    id,
    entry,
    // Whoever resolves what the agent only supposed confirms it.
    state: finding.state === 'inferred' && review_status === 'resolved' ? 'confirmed' : finding.state,
    summary: finding.summary,
    fields: fields.map((field) => ({ ...field, value: finding.values[field.key] ?? null })).filter(({ value }) => value !== null),
    evidence: finding.evidence,
    review_status,
    actions: canEdit ? actionsOn(item) : [],
    version,
    created_at,
    updated_at
  }
}
