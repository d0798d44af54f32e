/*
 * Shows a tool call that stops for the user, either to approve it or to answer a question. While
 * it is pending it is a card whose press is handed to the caller; once settled it becomes a plain
 * step row with the outcome and a mark. The words for both stages are chosen together from the
 * kind of call.
 */
import { Check, ChevronRight, MessageCircleQuestion, X } from 'lucide-react'
import { cn } from '#packages/ui/index.ts'
import { getDisplayName } from '../approvals/approval-title.ts'
import { StepRow } from '../steps/step-row.tsx'
import type { DeferredCall } from '../steps/use-deferred-call.ts'
import { getToolIcon } from '../tools/chat-tools.ts'
import { getToolMeta } from '../tools/tool-metadata.ts'
import { ChatLinkCard } from './chat-link-card.tsx'

/**
 * The kind, status, pending flag and press handler come from the deferred call; only the naming of
 * the tool is added here.
 */
interface DeferredToolCardProps extends DeferredCall {
  toolName: string
  objectDisplayName?: string
}

/** A call that waits for the user, who answers in the form under the messages; afterwards, what they said. */
export function DeferredToolCard({ toolName, objectDisplayName, deferredKind, approvalStatus, isPending, onPress }: DeferredToolCardProps) {
  const name = getDisplayName(toolName, objectDisplayName)
  // Just "approved" counts as a yes. Any other status of a settled approval reads as rejected and
  // gets the cross.
  const isApproved = approvalStatus === 'approved'
  // The kind picks one entry of this table, so a new kind needs an entry here with all five
  // fields.
  const { icon, caption, title, ariaLabel, resolved } = {
    approval: {
      icon: getToolIcon(toolName),
      caption: 'Approval required',
      title: name,
      ariaLabel: `Approve or reject: ${name}`,
      resolved: `${name} · ${isApproved ? 'Approved' : 'Rejected'}`
    },
    external: {
      icon: MessageCircleQuestion,
      caption: 'Question',
      title: 'Your input needed',
      ariaLabel: 'Answer question from Ask Kiroa',
      resolved: getToolMeta(toolName)?.finished ?? 'User responded'
    }
  }[deferredKind]

  if (isPending)
    return <ChatLinkCard icon={icon} caption={caption} title={title} aria-label={ariaLabel} mark={ChevronRight} onClick={onPress} />
  const Mark = isApproved ? Check : X
  return (
    <StepRow icon={icon}>
      {resolved}
      <Mark aria-hidden className={cn('ml-1.5 inline size-3.5 align-[-0.1875em]', isApproved && 'text-success')} />
    </StepRow>
  )
}
