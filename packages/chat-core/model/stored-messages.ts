/*
 * Narrows the unchecked rows of a stored history to typed content by guards that run on each
 * value. A reader takes a list out of a row with listOf and tests its items one by one; the
 * content guards go through isContent, which looks at the type mark and at the keys a kind needs.
 * On them rest the broader questions: whether an item asks the user for something, whether it
 * still waits, and whether a row has anything to show.
 */
import { parseChatAnnotationTarget } from './annotations.ts'
import { isChatCitation, isBackendSourceCitationData, type SourceCitation } from './citations.ts'
import { isNonNullable, isObject, listOf } from './values.ts'

/** A row of a chat's or an agent session's history. Nothing in it has been checked. */
export type BackendChatMessage = {
  id?: unknown
  role?: unknown
  created_at?: unknown
  /** A list of `BackendContentItem`. */
  content?: unknown
  citations?: unknown
  source_citations?: unknown
  attachments?: unknown
  application_bindings?: unknown
  feedback?: unknown
  total_input_tokens?: unknown
  total_output_tokens?: unknown
  followup_prompts?: unknown
}

export interface ToolItem {
  tool_id: string
  tool_name: string
  args?: Record<string, unknown>
}

export interface ApprovalFields {
  /** Null while undecided. */
  approved?: boolean | null
  denial_reason?: string | null
  standard_fields?: unknown
  custom_objects?: unknown
  alerts?: unknown[]
}

type TextContent = { type: 'TEXT'; text: string }
type ReasoningContent = { type: 'REASONING'; content: string }
export type ToolCallContent = { type: 'TOOL_CALL'; result?: unknown; running_in_background?: boolean } & ToolItem
type CompactionContent = { type: 'COMPACTION' }
export type ToolApprovalContent = { type: 'TOOL_APPROVAL' } & ToolItem & ApprovalFields
export type DeferredToolContent = {
  type: 'DEFERRED_TOOL'
  deferred_kind: string
  field_render_hints?: unknown
  agent_name?: string | null
  output?: unknown
} & ToolItem &
  ApprovalFields
type AnnotationContent = { type: 'ANNOTATION'; target?: unknown; excerpt?: string; comment?: string | null }

/** One piece of a stored message. */
export type BackendContentItem = (
  TextContent | ReasoningContent | ToolCallContent | CompactionContent | ToolApprovalContent | DeferredToolContent | AnnotationContent
) & {
  /** The tool call of the subagent whose run made this item. */
  parent_id?: string | null
}

/**
 * Asks only that the keys are there, not what they hold: a null under a key passes, and so does a
 * tool_id that is no text. { type: 'TOOL_CALL', tool_id: 'a' } fails for want of tool_name.
 */
function isContent(item: unknown, type: string, ...keys: string[]): item is Record<string, unknown> {
  return isObject(item) && item.type === type && keys.every((key) => key in item)
}

export const isTextContent = (item: unknown): item is TextContent => isContent(item, 'TEXT') && typeof item.text === 'string'
export const isReasoningContent = (item: unknown): item is ReasoningContent =>
  isContent(item, 'REASONING') && typeof item.content === 'string'
export const isToolCallContent = (item: unknown): item is ToolCallContent => isContent(item, 'TOOL_CALL', 'tool_id', 'tool_name')
export const isCompactionContent = (item: unknown): item is CompactionContent => isContent(item, 'COMPACTION')
/**
 * The key "approved" must be present, with null for an undecided request. A deferred tool may lack
 * it.
 */
export const isToolApprovalContent = (item: unknown): item is ToolApprovalContent =>
  isContent(item, 'TOOL_APPROVAL', 'tool_id', 'tool_name', 'approved')
export const isDeferredToolContent = (item: unknown): item is DeferredToolContent =>
  isContent(item, 'DEFERRED_TOOL', 'tool_id', 'tool_name', 'deferred_kind')
/**
 * A target that cannot be parsed does not rule the item out as long as it has an excerpt.
 */
export const isAnnotationContent = (item: unknown): item is AnnotationContent =>
  isContent(item, 'ANNOTATION') && (parseChatAnnotationTarget(item.target) !== null || typeof item.excerpt === 'string')

/**
 * Annotations are not among them, so a row whose content is annotations alone has nothing to show
 * by its content.
 */
const RENDERABLE = [isTextContent, isReasoningContent, isToolCallContent, isCompactionContent, isToolApprovalContent, isDeferredToolContent]

/**
 * An empty parent_id counts as none: the item then belongs to the message itself.
 */
export function getContentParentId(item: unknown): string | undefined {
  return isObject(item) && typeof item.parent_id === 'string' && item.parent_id ? item.parent_id : undefined
}

/** Whether an item asks the user for something, answered or not. */
export function isRequestContent(item: unknown): item is ToolApprovalContent | DeferredToolContent {
  return isToolApprovalContent(item) || isDeferredToolContent(item)
}

/** Whether such an item still waits. */
export function isUnanswered(item: ToolApprovalContent | DeferredToolContent): boolean {
  // A rejection is an answer too: false is not null, so only null or an absent value waits.
  if (item.type === 'TOOL_APPROVAL' || item.deferred_kind === 'approval') return !isNonNullable(item.approved)
  // An empty text is an output and ends the waiting. A kind other than "approval" and "external"
  // does not wait at all.
  return item.deferred_kind === 'external' && !isNonNullable(item.output)
}

/**
 * Steps of a subagent do not count, so a row that holds nothing but such steps is not renderable.
 * One valid citation is enough without any content.
 */
export function hasRenderableBackendContent(row: BackendChatMessage): boolean {
  const isShown = (item: unknown) => !getContentParentId(item) && RENDERABLE.some((isOfKind) => isOfKind(item))
  return listOf(row.content).some(isShown) || listOf(row.citations).some(isChatCitation)
}

export function getBackendSourceCitations(row: BackendChatMessage): SourceCitation[] {
  return listOf(row.source_citations).filter(isBackendSourceCitationData)
}

/**
 * The key must exist, though it may hold undefined: {} and { components: 3 } fail, { components:
 * {} } passes.
 */
export function isApplicationBindings(value: unknown): value is { components?: object } {
  return isObject(value) && 'components' in value && (value.components === undefined || isObject(value.components))
}
