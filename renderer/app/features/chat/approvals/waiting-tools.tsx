import type { ToolRequest, ToolRequestGroup } from '#packages/chat-core/model/index.ts'
import { useAnnouncement } from '#packages/ui/index.ts'
import { getDisplayName } from './approval-title.ts'
import { AskUserInputInline } from './ask-user-input-inline.tsx'
import type { DeferredToolState } from './deferred-tool-state.ts'
import { PendingApprovalBanner } from './pending-approval-banner.tsx'
import { questionsOf } from './questions.ts'
import { ToolApprovalInline } from './tool-approval-inline.tsx'
import type { DeferredTools } from './use-deferred-tools.ts'

/** What the user is asked for now. */
export interface PendingApprovalInfo {
  kind: 'approval' | 'ask_user_input'
  tool: ToolRequest
  group: ToolRequestGroup
}

/** Approvals come first. What has nothing to show gives no view, so that the composer stays. */
export function resolvePendingApprovalInfo({ pendingApprovals, pendingExternal }: DeferredToolState): PendingApprovalInfo | null {
  const [approval] = pendingApprovals?.toolRequests ?? []
  if (pendingApprovals && approval) return { kind: 'approval', tool: approval, group: pendingApprovals }
  const asking = pendingExternal?.toolRequests.find((request) => questionsOf(request).length > 0)
  return pendingExternal && asking ? { kind: 'ask_user_input', tool: asking, group: pendingExternal } : null
}

interface WaitingToolsProps {
  info: PendingApprovalInfo
  deferredTools: DeferredTools
  isDismissed: boolean
  onDismissedChange: (isDismissed: boolean) => void
}

/** The view of the group that waits, or the reminder of it. */
export function WaitingTools({ info: { kind, tool, group }, deferredTools, isDismissed, onDismissedChange }: WaitingToolsProps) {
  const { submitApproval, submitExternal, resolvedApprovalTools } = deferredTools
  const dismiss = () => onDismissedChange(true)
  useAnnouncement(`Action required: ${kind === 'approval' ? getDisplayName(tool.toolName) : questionsOf(tool)[0]?.text}`)
  if (isDismissed) {
    return (
      <PendingApprovalBanner title={kind === 'approval' ? tool.toolName : 'Your input needed'} onReopen={() => onDismissedChange(false)} />
    )
  }
  if (kind === 'ask_user_input')
    return (
      <AskUserInputInline name={tool.toolCallId} data={group} onSubmit={(outputs) => submitExternal(group, outputs)} onDismiss={dismiss} />
    )
  return (
    <ToolApprovalInline
      name={tool.toolCallId}
      data={{ toolRequests: group.toolRequests.filter(({ toolCallId }) => !resolvedApprovalTools.has(toolCallId)) }}
      onApprove={() => submitApproval(group, true)}
      onReject={() => submitApproval(group, false)}
      onSendAlternative={(text) => submitApproval(group, false, text)}
      onDismiss={dismiss}
    />
  )
}
