import * as z from 'zod'
import { parseViewVersion } from './view-version.ts'

export const identifier = z.string().min(1).max(200)
export const viewVersionSchema = z.string().refine((text) => parseViewVersion(text) !== null)

const scalar = z.union([z.string(), z.number(), z.boolean()])
const fieldDefinitionSchema = z.object({ key: identifier, name: z.string(), type: z.string() })
const agentItemFieldSchema = fieldDefinitionSchema.extend({ value: z.union([scalar, z.array(scalar)]).nullable() })
const agentEvidenceSchema = z.object({ quote: z.string().nullish(), end_ms: z.number().nullish() })

const agentItemSchema = z.object({
  id: identifier,
  /** Counts from 1, in the order in which the slot's entries arose. */
  entry: z.int(),
  state: z.string().nullable(),
  summary: z.string().nullable(),
  fields: z.array(agentItemFieldSchema),
  evidence: z.array(agentEvidenceSchema),
  review_status: z.string().nullable(),
  /** What this viewer may do with it now. */
  actions: z.array(z.string()),
  /** A review has to quote it. */
  version: z.int(),
  created_at: z.string(),
  updated_at: z.string()
})

const agentSlotSchema = z.object({
  key: identifier,
  name: z.string(),
  description: z.string().nullish(),
  kind: z.string(),
  has_states: z.boolean(),
  fields: z.array(fieldDefinitionSchema),
  items: z.array(agentItemSchema)
})

const agentSchema = z.object({
  agent: identifier,
  title: z.string().min(1),
  playbook: z.object({ name: identifier, version: z.int() }),
  layout: z.string(),
  status: z.string(),
  slots: z.array(agentSlotSchema)
})

const viewSyncSchema = z.object({ view_version: z.string(), analysis_state: z.string() })

const agentViewEnvelopeSchema = z.object({
  schema_version: z.int(),
  meeting_id: identifier,
  /** A recording session is open. The analysis may go on after that. */
  is_live: z.boolean(),
  /** Can fall back after a resumed recording, so it is only the cursor for a backend that sends no `sync`. */
  revision: z.int().min(0),
  updated_at: z.string().nullish(),
  viewer: z.object({ can_edit: z.boolean() }),
  // One agent that can't be read doesn't cost the others.
  agents: z.array(z.unknown()).transform((agents) => agents.flatMap((agent) => agentSchema.safeParse(agent).data ?? [])),
  sync: viewSyncSchema.optional().catch(undefined)
})

const itemActionResultSchema = z.object({
  ok: z.boolean(),
  /** As it stands now, after a refusal too. */
  item: agentItemSchema.nullable().default(null),
  error: z.string().nullish(),
  view_version: viewVersionSchema.nullish().catch(null)
})

export type AgentFieldDefinition = z.infer<typeof fieldDefinitionSchema>
export type AgentItemField = z.infer<typeof agentItemFieldSchema>
export type AgentEvidence = z.infer<typeof agentEvidenceSchema>
export type AgentItem = z.infer<typeof agentItemSchema>
export type AgentSlot = z.infer<typeof agentSlotSchema>
export type LiveInsightAgent = z.infer<typeof agentSchema>
export type ViewSync = z.infer<typeof viewSyncSchema>
/** What the backend's agents have found in a meeting. */
export type AgentViewEnvelope = z.infer<typeof agentViewEnvelopeSchema>
export type ItemActionResult = z.infer<typeof itemActionResultSchema>

export function parseAgentView(body: unknown): AgentViewEnvelope | null {
  return agentViewEnvelopeSchema.safeParse(body).data ?? null
}

export function parseItemActionResult(body: unknown): ItemActionResult | null {
  return itemActionResultSchema.safeParse(body).data ?? null
}
