import type { DeferredToolResponse, ToolRequestGroup } from '#packages/chat-core/model/index.ts'
import type { ApprovalDecision, DeferredResolution } from './deferred-tool-state.ts'

/** An answer of the user's: as the page remembers it, and as the room hears it. */
export interface Submission {
  resolutions: [toolCallId: string, DeferredResolution][]
  message: DeferredToolResponse
}

interface Approval {
  data: ToolRequestGroup
  approved: boolean
  reason?: string
  modifiedArgs?: Record<string, Record<string, unknown>>
  /** These keep their decision: approving the rest of a group must not approve what was refused. */
  decided: ReadonlyMap<string, ApprovalDecision>
}

export function buildApprovalSubmission({
  data,
  approved,
  reason,
  modifiedArgs,
  decided
}: Approval): Submission & { shouldStopAgent: boolean } {
  const given: ApprovalDecision = { status: approved ? 'approved' : 'rejected', reason: reason?.trim() || undefined }
  const decisions = data.toolRequests.map((request) => ({ ...request, ...(decided.get(request.toolCallId) ?? given) }))
  const entries = decisions.map(({ toolCallId, toolName: tool_name, status, reason }) => {
    const approval = { type: 'tool_approved', tool_name, modified_args: modifiedArgs?.[toolCallId] ?? null } as const
    const denial = { type: 'tool_denied', tool_name, reason: reason ?? null } as const
    return [toolCallId, status === 'approved' ? approval : denial] as const
  })
  return {
    resolutions: decisions.map(({ toolCallId, status, reason }) => [toolCallId, { kind: 'approval', status, reason }]),
    message: { type: 'deferred_tool_response', data: Object.fromEntries(entries), agent_name: data.agentName ?? 'unknown' },
    shouldStopAgent: !approved && !given.reason
  }
}

/** `outputs` has one answer for each request, in their order. Null when nobody is named to receive them. */
export function buildExternalSubmission({ data, outputs }: { data: ToolRequestGroup; outputs: unknown[] }): Submission | null {
  if (!data.agentName) return null
  const answers = data.toolRequests.map((request, place) => ({ ...request, output: outputs[place] }))
  const entries = answers.map(
    ({ toolCallId, toolName: tool_name, output }) => [toolCallId, { type: 'external_tool_result', tool_name, output }] as const
  )
  return {
    resolutions: answers.map(({ toolCallId, output }) => [toolCallId, { kind: 'external', output }]),
    message: { type: 'deferred_tool_response', agent_name: data.agentName, data: Object.fromEntries(entries) }
  }
}
