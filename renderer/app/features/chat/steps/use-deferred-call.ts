import { useDeferredToolsContext } from '../approvals/deferred-tools-context.ts'

/** A tool call that waits, or has waited, for the user. */
export interface DeferredCall {
  deferredKind: 'approval' | 'external'
  approvalStatus?: 'approved' | 'rejected'
  isPending: boolean
  onPress: () => void
}

/** None for a call that needed nothing of the user. */
export function useDeferredCall(toolCallId: string): DeferredCall | undefined {
  const tools = useDeferredToolsContext()
  if (!tools) return undefined
  const onPress = tools.showForm
  const isAmong = (group: typeof tools.pendingApprovals) => group?.toolRequests.some((request) => request.toolCallId === toolCallId)
  const approvalStatus = tools.resolvedApprovalTools.get(toolCallId)?.status
  if (approvalStatus || isAmong(tools.pendingApprovals))
    return { deferredKind: 'approval', approvalStatus, isPending: !approvalStatus, onPress }
  const isAnswered = tools.resolvedExternalTools.has(toolCallId)
  return isAnswered || isAmong(tools.pendingExternal) ? { deferredKind: 'external', isPending: !isAnswered, onPress } : undefined
}
