import type { UIMessage as EngineMessage, UIMessageChunk } from 'ai'
import { isObject, listOf } from './values.ts'

/** A message of a conversation. */
export type UIMessage = EngineMessage & {
  /** Only messages that were built from the stored history have it. */
  createdAt?: Date
}

export type ChatMessagePart = UIMessage['parts'][number]

/** One piece of an answer, as the engine reads it and with what the rooms add. */
export type ChatChunk = UIMessageChunk & {
  /** On the chunks of a subagent's run: the tool call that started it. */
  parentToolCallId?: string
  /** On "tool-input-available": the turn goes on without waiting for this call. */
  runningInBackground?: boolean
  /** On the events of a subagent's run. */
  subagentId?: string
  agentName?: string
}

export const ChatDataPartType = {
  ChatCreated: 'data-chat-created',
  ChatTitleUpdated: 'data-chat-title-updated',
  ApplicationBindings: 'data-application-bindings',
  ToolApprovalsData: 'data-tool-approvals-request',
  DeferredToolRequest: 'data-deferred-tool-request',
  CompactionStatus: 'data-compaction-status',
  SubagentStarted: 'data-subagent-started',
  SubagentProgress: 'data-subagent-progress',
  SubagentEnded: 'data-subagent-ended',
  MCPReconnectRequired: 'data-mcp-reconnect-required',
  LlmCallUsage: 'data-llm-call-usage',
  FollowupPrompts: 'data-followup-prompts',
  SourceCitation: 'data-source-citation',
  InstantAck: 'data-instant-ack'
} as const

export const CITATION_TYPE = 'data-citation'

/** Marks where the earlier conversation was summarised. */
export const COMPACTION_PART_TYPE = 'data-compaction'

export const CompactionStatusValue = { Started: 'started', Completed: 'completed' } as const

/** A tool call that waits for the user: for an approval, or for an answer ("external"). */
export interface ToolRequest {
  toolCallId: string
  toolName: string
  deferredKind?: 'approval' | 'external'
  input?: Record<string, unknown>
  standardFields?: unknown
  customObjects?: unknown
  fieldRenderHints?: unknown
  alerts?: unknown[]
  resolvedStatus?: 'approved' | 'rejected'
  resolvedReason?: string
  resolvedOutput?: unknown
}

/** The data of a "data-tool-approvals-request" part. */
export interface ToolRequestGroup {
  toolRequests: ToolRequest[]
  agentName?: string
}

/** Under which keys the parts that wait for a human hold their requests. */
const HITL_DATA_PART_ITEM_KEYS = new Map<string, string[]>([
  [ChatDataPartType.ToolApprovalsData, ['toolRequests']],
  [ChatDataPartType.DeferredToolRequest, ['deferredTools']]
])

/** The requests of a part, or of a chunk, that waits for a human. */
export function getHitlRequests({ type, data }: { type: string; data?: unknown }): ToolRequest[] {
  if (!isObject(data)) return []
  const items = (HITL_DATA_PART_ITEM_KEYS.get(type) ?? []).flatMap((key) => listOf(data[key]))
  return items.filter((item): item is ToolRequest => isObject(item) && typeof item.toolCallId === 'string')
}

/** The tool calls that such a part names, or null when it names none. */
export function getHitlDataPartToolCallIds(part: { type: string; data?: unknown }): Set<string> | null {
  const ids = getHitlRequests(part).map(({ toolCallId }) => toolCallId)
  return ids.length > 0 ? new Set(ids) : null
}

/** Whether the user has decided or answered. */
export function isResolvedRequest({ resolvedStatus, resolvedOutput }: ToolRequest): boolean {
  return resolvedStatus !== undefined || resolvedOutput !== undefined
}

export function isUIMessage(value: unknown): value is UIMessage {
  return isObject(value) && typeof value.role === 'string' && Array.isArray(value.parts)
}

/** Of messages, or of stored rows. */
export function countQuestions(messages: readonly { role?: unknown }[]): number {
  return messages.filter(({ role }) => role === 'user').length
}
