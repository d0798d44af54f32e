/*
 * Works out from a chat's messages which tool calls have been answered and which group of requests
 * the user has to deal with next. Each message part is reduced to its approval and external
 * requests, cached per message object. The answers found there are gathered into two maps, those
 * given on this page are laid over them, and only then is the last assistant message searched for
 * calls that are in neither map.
 */
import { ChatDataPartType, type ToolRequest, type ToolRequestGroup, type UIMessage } from '#packages/chat-core/model/index.ts'
import { isRecord } from '../../../base/storage/json.ts'

export interface ApprovalDecision {
  status: 'approved' | 'rejected'
  reason?: string
}

export type DeferredResolution = ({ kind: 'approval' } & ApprovalDecision) | { kind: 'external'; output: unknown }

/** The maps are by tool call id. */
export interface DeferredToolState {
  resolvedApprovalTools: ReadonlyMap<string, ApprovalDecision>
  resolvedExternalTools: ReadonlyMap<string, unknown>
  /**
   * The whole group, including calls in it that are already answered; null if nothing waits.
   */
  pendingApprovals: ToolRequestGroup | null
  pendingExternal: ToolRequestGroup | null
}

/** The requests of one part of a message, by their kind. */
interface PartRequests {
  approvals: ToolRequestGroup
  external: ToolRequestGroup
}

/** What has been answered, by the messages or on this page, and what the last reply still waits for. */
export function deriveDeferredToolState(
  messages: UIMessage[],
  sessionResolutions: ReadonlyMap<string, DeferredResolution>
): DeferredToolState {
  const resolvedApprovalTools = new Map<string, ApprovalDecision>()
  const resolvedExternalTools = new Map<string, unknown>()
  for (const { approvals, external } of messages.flatMap(requestsOfMessage)) {
    for (const { toolCallId, resolvedStatus: status, resolvedReason: reason } of approvals.toolRequests) {
      // Among the messages, the first answer to a call wins.
      if (status && !resolvedApprovalTools.has(toolCallId)) resolvedApprovalTools.set(toolCallId, { status, reason })
    }
    for (const { toolCallId, resolvedOutput } of external.toolRequests) {
      // Only undefined means unanswered; null is a valid output.
      if (resolvedOutput !== undefined && !resolvedExternalTools.has(toolCallId)) resolvedExternalTools.set(toolCallId, resolvedOutput)
    }
  }
  // Runs after the messages and without a has() test, so an answer given on this page replaces
  // theirs.
  for (const [toolCallId, resolution] of sessionResolutions) {
    if (resolution.kind === 'external') resolvedExternalTools.set(toolCallId, resolution.output)
    else resolvedApprovalTools.set(toolCallId, { status: resolution.status, reason: resolution.reason })
  }

  // Open requests in earlier replies are not reported as pending.
  const ofLastReply = requestsOfMessage(messages.findLast(({ role }) => role === 'assistant'))
  // Needs both maps complete. A group with calls a and b, of which only a is answered, is still
  // found because of b; an empty group never is, since some() is false for it.
  const firstWaiting = (kind: keyof PartRequests, resolved: ReadonlyMap<string, unknown>) =>
    ofLastReply.map((part) => part[kind]).find(({ toolRequests }) => toolRequests.some(({ toolCallId }) => !resolved.has(toolCallId))) ??
    null
  return {
    resolvedApprovalTools,
    resolvedExternalTools,
    pendingApprovals: firstWaiting('approvals', resolvedApprovalTools),
    pendingExternal: firstWaiting('external', resolvedExternalTools)
  }
}

// A message that changes is a new object, so a streaming answer does not make the whole chat be read again.
const known = new WeakMap<UIMessage, PartRequests[]>()

export function requestsOfMessage(message: UIMessage | undefined): PartRequests[] {
  if (!message) return []
  const requests = known.get(message) ?? message.parts.flatMap(requestsOfPart)
  // The weak map lets an entry go together with its message. A message changed in place would keep
  // its old requests.
  known.set(message, requests)
  return requests
}

function requestsOfPart(part: unknown): PartRequests | [] {
  if (!isRecord(part)) return []
  // The fields may lie under data or directly on the part.
  const data = isRecord(part.data) ? part.data : part
  // Without a kind, all well-formed requests are taken; malformed ones are dropped silently.
  const groupOf = (requests: unknown, kind?: string): ToolRequestGroup => ({
    toolRequests: Array.isArray(requests)
      ? requests.filter(isToolRequest).filter(({ deferredKind }) => !kind || deferredKind === kind)
      : [],
    agentName: typeof data.agentName === 'string' ? data.agentName : undefined
  })
  // Requests in this kind of part are all approvals, whatever their deferredKind.
  if (part.type === ChatDataPartType.ToolApprovalsData) return { approvals: groupOf(data.toolRequests), external: groupOf([]) }
  if (part.type !== ChatDataPartType.DeferredToolRequest) return []
  return { approvals: groupOf(data.deferredTools, 'approval'), external: groupOf(data.deferredTools, 'external') }
}

/**
 * Checks just the id and the name; the other fields of a request are taken as they come.
 */
function isToolRequest(value: unknown): value is ToolRequest {
  return isRecord(value) && typeof value.toolCallId === 'string' && typeof value.toolName === 'string'
}
