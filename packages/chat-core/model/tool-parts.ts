import type { DynamicToolUIPart, ToolUIPart } from 'ai'
import {
  ChatDataPartType,
  CITATION_TYPE,
  getHitlRequests,
  isResolvedRequest,
  type ChatChunk,
  type ChatMessagePart,
  type UIMessage
} from './messages.ts'

export type ChatToolPart = ToolUIPart | DynamicToolUIPart

const TOOL_PREFIX = 'tool-'

/** The mark of a call that goes on in the background. It stands in the part's metadata, the only place where the engine keeps it. */
export const BACKGROUND_TOOL_METADATA = { runningInBackground: true }

export function isToolUIPart(part: ChatMessagePart): part is ChatToolPart {
  return part.type === 'dynamic-tool' || part.type.startsWith(TOOL_PREFIX)
}

export function getToolName(part: ChatToolPart): string {
  return part.type === 'dynamic-tool' ? part.toolName : part.type.slice(TOOL_PREFIX.length)
}

/** Whether the turn went on without waiting for this call. */
export function isBackgroundToolCall(part: ChatToolPart): boolean {
  return part.toolMetadata?.runningInBackground === true
}

export function collectBackgroundToolCallIds(messages: readonly UIMessage[]): string[] {
  return messages.flatMap(({ parts }) => parts.flatMap((part) => (isToolUIPart(part) && isBackgroundToolCall(part) ? part.toolCallId : [])))
}

/** Whether a stream that nobody asked for here carries on the conversation's last reply. A looser rule would glue another window's reply onto it. */
export function isContinuedReplyStart({ firstChunk, messages }: { firstChunk?: ChatChunk; messages: readonly UIMessage[] }): boolean {
  const reply = messages.at(-1)
  if (reply?.role !== 'assistant' || !firstChunk) return false
  if (firstChunk.type === 'start') return firstChunk.messageId ? firstChunk.messageId === reply.id : endsWithDecision(reply)
  const isOutput = firstChunk.type === 'tool-output-available' || firstChunk.type === 'tool-output-error'
  return isOutput && collectBackgroundToolCallIds([reply]).includes(firstChunk.toolCallId)
}

/** Whether the reply to the user's decision is yet to come. */
function endsWithDecision({ parts }: UIMessage): boolean {
  // A stored message has its citations at the end.
  const last = parts.findLast(({ type }) => type !== CITATION_TYPE && type !== ChatDataPartType.SourceCitation)
  return last !== undefined && getHitlRequests(last).some(isResolvedRequest)
}
