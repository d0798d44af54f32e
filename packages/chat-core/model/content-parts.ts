/*
 * Turns the stored content of one message into the parts that the page shows. A first pass gathers
 * what subagents wrote, keyed by the call that started them; a second walks the content in order
 * and emits parts, placing each transcript right behind its call. Requests to the user become
 * approval or deferred tool parts, and they also influence whether a call counts as pending. Items
 * that no check recognises yield nothing.
 */
import { CHAT_ANNOTATION_PART_TYPE, parseChatAnnotationTarget } from './annotations.ts'
import { ChatDataPartType, COMPACTION_PART_TYPE, type ChatMessagePart, type ToolRequest } from './messages.ts'
import {
  getContentParentId,
  isAnnotationContent,
  isCompactionContent,
  isReasoningContent,
  isRequestContent,
  isTextContent,
  isToolCallContent,
  isUnanswered,
  type DeferredToolContent,
  type ToolApprovalContent,
  type ToolCallContent
} from './stored-messages.ts'
import { INLINE_SUBAGENT_TOOL_NAMES, SUBAGENT_TRANSCRIPT_PART_TYPE, type SubagentTranscriptEntry } from './subagent-transcript.ts'
import { BACKGROUND_TOOL_METADATA } from './tool-parts.ts'
import { isNonNullable, isObject } from './values.ts'

/** The parts that the content of a stored message is shown as. Only in the latest reply can a tool call still wait. */
export function contentParts(content: unknown[], { isLatestReply }: { isLatestReply: boolean }): ChatMessagePart[] {
  // What these calls' subagents produce is shown in the message itself and not in a transcript.
  const inlineCalls = content.filter(isToolCallContent).filter(({ tool_name }) => INLINE_SUBAGENT_TOOL_NAMES.includes(tool_name))
  const parentOf = (item: unknown) => {
    const parentId = getContentParentId(item)
    // A child of an inline call is reported as having no parent, so both passes treat it as
    // top-level content.
    return inlineCalls.some(({ tool_id }) => tool_id === parentId) ? undefined : parentId
  }
  // Must use the same parentOf as the second pass: an item skipped there as a child is one that
  // was collected here.
  const transcripts = collectTranscripts(content, parentOf)
  const requests = content.filter(isRequestContent)
  // In an older reply this list is empty, so an unanswered request there does not by this route
  // hold its call open.
  const waiting = isLatestReply ? requests.filter(isUnanswered) : []
  // A subagent that has asked the user something is done only when it has brought a result.
  const askers = requests.map(getContentParentId)

  return content.flatMap((item): ChatMessagePart[] => {
    // What a subagent asks of the user stands in the message itself.
    if (isRequestContent(item)) return requestParts(item)
    // Already collected for its parent's transcript; emitting it here too would show it twice.
    if (parentOf(item)) return []
    if (isTextContent(item)) return [{ type: 'text', text: item.text }]
    if (isReasoningContent(item)) return [{ type: 'reasoning', text: item.content }]
    if (isToolCallContent(item)) {
      const isPending =
        waiting.some(({ tool_id }) => tool_id === item.tool_id) || (askers.includes(item.tool_id) && !isNonNullable(item.result))
      const part = toolPart(item, isPending)
      const parts = transcripts.get(item.tool_id)
      // The transcript takes the id of its call, which ties the two parts together.
      return parts ? [part, { type: SUBAGENT_TRANSCRIPT_PART_TYPE, id: item.tool_id, data: { parts } }] : [part]
    }
    if (isCompactionContent(item)) return [{ type: COMPACTION_PART_TYPE, data: null }]
    if (!isAnnotationContent(item)) return []
    // A target that is missing or does not parse falls back to the stored excerpt, so the
    // annotation is still shown.
    const target = parseChatAnnotationTarget(item.target) ?? { kind: 'chat_message', excerpt: item.excerpt }
    return [{ type: CHAT_ANNOTATION_PART_TYPE, data: { target, ...(item.comment && { comment: item.comment }) } }]
  })
}

/**
 * Groups child items by parent call and keeps their stored order within each group. Items without
 * a parent are left to the caller.
 */
function collectTranscripts(content: unknown[], parentOf: (item: unknown) => string | undefined): Map<string, SubagentTranscriptEntry[]> {
  const transcripts = new Map<string, SubagentTranscriptEntry[]>()
  for (const item of content) {
    const parentId = parentOf(item)
    if (!parentId) continue
    const entries = transcripts.get(parentId) ?? []
    // Stored before the item's type is known, so a parent whose only child is a request to the
    // user still gets a transcript, with no entries.
    transcripts.set(parentId, entries)
    // The id uses the entry's position among all entries of its parent: a text, a tool call and
    // another text give 'history-text-0' and 'history-text-2'. It stays the same on reload while
    // the stored order does.
    const write = (kind: 'text' | 'reasoning', text: string) =>
      entries.push({ kind, id: `history-${kind}-${entries.length}`, text, streaming: false })
    if (isTextContent(item)) write('text', item.text)
    else if (isReasoningContent(item)) write('reasoning', item.content)
    else if (isToolCallContent(item)) entries.push({ kind: 'tool', toolCallId: item.tool_id, toolName: item.tool_name, state: 'done' })
  }
  return transcripts
}

/**
 * Chooses the state of a shown call. Pending is tested first, so the result of a call that still
 * waits is not read.
 */
function toolPart(item: ToolCallContent, isPending: boolean): ChatMessagePart {
  const call = {
    type: `tool-${item.tool_name}` as const,
    toolCallId: item.tool_id,
    input: item.args,
    ...(item.running_in_background && { toolMetadata: BACKGROUND_TOOL_METADATA })
  }
  if (isPending) return { ...call, state: 'input-available' }
  const errorText = storedErrorOf(item.result)
  // An empty error string is falsy, so such a result is shown as output.
  return errorText ? { ...call, state: 'output-error', errorText } : { ...call, state: 'output-available', output: item.result }
}

/** A stored call has no state. One whose result is nothing but an error has failed, and must not read as done when its chat is reopened. */
function storedErrorOf(result: unknown): string | undefined {
  return isObject(result) && Object.keys(result).length === 1 && typeof result.error === 'string' ? result.error : undefined
}

function requestParts(item: ToolApprovalContent | DeferredToolContent): ChatMessagePart[] {
  // A plain approval has no render hints or agent name to pass on, so both stay undefined in its
  // part.
  if (item.type === 'TOOL_APPROVAL') return buildApprovalParts(item)
  const agentName = item.agent_name ?? ''
  if (item.deferred_kind === 'approval') return buildApprovalParts(item, item.field_render_hints, agentName)
  const request: ToolRequest = {
    toolCallId: item.tool_id,
    toolName: item.tool_name,
    deferredKind: 'external',
    input: item.args,
    ...(isNonNullable(item.output) && { resolvedOutput: item.output })
  }
  // An answered request carries its output twice, in the request and beside it; an unanswered one
  // has null beside it and no resolvedOutput.
  return [{ type: ChatDataPartType.DeferredToolRequest, data: { deferredTools: [request], agentName, output: item.output ?? null } }]
}

function buildApprovalParts(
  item: ToolApprovalContent | DeferredToolContent,
  fieldRenderHints?: unknown,
  agentName?: string
): ChatMessagePart[] {
  // Approval has three states. True gives 'approved', false gives 'rejected', and anything that is
  // not a boolean leaves the status out, which marks the request as undecided.
  const request: ToolRequest = {
    deferredKind: 'approval',
    toolCallId: item.tool_id,
    toolName: item.tool_name,
    input: item.args,
    standardFields: item.standard_fields,
    customObjects: item.custom_objects,
    fieldRenderHints,
    alerts: item.alerts,
    ...(typeof item.approved === 'boolean' && {
      resolvedStatus: item.approved ? 'approved' : 'rejected',
      ...(item.denial_reason && { resolvedReason: item.denial_reason })
    })
  }
  // Each stored request becomes a part of its own, with a list of one; requests are not merged
  // here.
  return [{ type: ChatDataPartType.ToolApprovalsData, data: { toolRequests: [request], agentName } }]
}
