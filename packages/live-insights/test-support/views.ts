/*
 * Builds agent views for tests from the inside out: items go into slots, slots into agents, and
 * agents into the envelope. The item, slot and agent builders spread the caller's fields last, so
 * a test states only what matters to it.
 */
import type { AgentItem, AgentSlot, AgentViewEnvelope, LiveInsightAgent } from '../view/agent-view.ts'

export function anItem(id: string, fields: Partial<AgentItem> = {}): AgentItem {
  const at = '2026-01-01T10:00:00Z'
  const review = { review_status: 'open', actions: ['resolve', 'dismiss'], version: 1 }
  return {
    id,
    entry: 1,
    state: null,
    summary: `About ${id}`,
    fields: [],
    evidence: [],
    ...review,
    created_at: at,
    updated_at: at,
    ...fields
  }
}

export function aSlot(key: string, items: AgentItem[], fields: Partial<AgentSlot> = {}): AgentSlot {
  return { key, name: key, kind: 'list', has_states: true, fields: [], items, ...fields }
}

export function anAgent(layout: string, slots: AgentSlot[], fields: Partial<LiveInsightAgent> = {}): LiveInsightAgent {
  return { agent: layout, title: `The ${layout}`, playbook: { name: 'p1', version: 1 }, layout, status: 'active', slots, ...fields }
}

/** A view of the meeting "m1", which is live while its analysis is running. */
export function aView(version: number, analysis = 'running', agents: LiveInsightAgent[] = []): AgentViewEnvelope {
  // One number serves both cursors: aView(3) has the view version "3" and the revision 3. An
  // analysis other than "running" also makes the meeting not live.
  const sync = { view_version: String(version), analysis_state: analysis }
  return {
    schema_version: 1,
    meeting_id: 'm1',
    is_live: analysis === 'running',
    revision: version,
    viewer: { can_edit: true },
    agents,
    sync
  }
}
