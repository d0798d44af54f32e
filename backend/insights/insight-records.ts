import type { AgentEvidence, ItemState, ReviewStatus } from '#packages/live-insights/index.ts'

/** Where the agents stand with a meeting. Its id is the meeting's. */
export interface InsightViewRecord {
  id: string
  meeting_id: string
  /** Rises by one with each pass or review that changes something. */
  version: number
  is_live: boolean
  analysis_state: 'waiting' | 'running' | 'caught_up' | 'completed'
  /** Null for a meeting that is still to come, which has no agents. */
  agent_status: 'not_started' | 'active' | null
  updated_at: string
}

/** What an agent makes of some sentences. */
export interface Finding {
  state: ItemState | null
  summary: string
  /** By the keys of the slot's fields. */
  values: Record<string, string | string[] | boolean | undefined>
  evidence: AgentEvidence[]
  /** From the beginning of the meeting. */
  saidMs: number
}

export interface InsightItemRecord {
  id: string
  meeting_id: string
  slot_key: string
  entry: number
  finding: Finding
  review_status: ReviewStatus | null
  version: number
  created_at: string
  updated_at: string
}
