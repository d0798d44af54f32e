/*
 * Turns a tool call in the chat into the card that stands in place of its ordinary row. The
 * renderers share one signature: they take the same call object and give back an element or a
 * falsy value, and most of them test `isFinished` first. The two that write reports also depend on
 * the user's approval and share `isSaved`, which wants both the approval and the finished call.
 */
import type { ReactNode } from 'react'
import type { ChatToolPart } from '#packages/chat-core/model/index.ts'
import { getEditKind } from '../message-text/report-tools.ts'
import type { DeferredCall } from '../steps/use-deferred-call.ts'
import { readGenUIString } from '../tools/tool-input.ts'
import { BuildFlowCard } from './build-flow-card.tsx'
import { CanvasReferenceCard, PresentOutputFilesCard } from './canvas-cards.tsx'
import { ComposeEmailCard } from './compose-email-card.tsx'
import { ApplyProspectingFiltersCard, NavigateToPageCard, OpenDashboardCard, OpenReportCard } from './link-cards.tsx'
import { CompactEditReportCard, EditReportNavCard, InlineReportBadge, PreviewEditReportLink } from './report-cards.tsx'

interface ToolCall extends Partial<DeferredCall> {
  tool: ChatToolPart
  args: Record<string, unknown>
  isRunning: boolean
  isFinished: boolean
  chatId: string | null
  messageId: string
}

/** Nothing when the card is not due: then the call gets the ordinary row. */
export type ToolCard = (call: ToolCall) => ReactNode

/**
 * Has no condition, so this card also stands for a call that is neither running nor finished.
 */
export const canvasCard: ToolCard = ({ tool, chatId, messageId, isRunning }) => (
  <CanvasReferenceCard chatId={chatId} messageId={messageId} toolInvocation={tool} isStreaming={isRunning} />
)

export const emailCard: ToolCard = ({ tool, chatId, isFinished }) =>
  isFinished && <ComposeEmailCard toolInvocation={tool} chatId={chatId} />

export const filesCard: ToolCard = ({ tool, isRunning, isFinished }) =>
  (isRunning || isFinished) && <PresentOutputFilesCard toolInvocation={tool} isStreaming={isRunning} />

export const openReportCard: ToolCard = ({ args, isFinished }) => isFinished && <OpenReportCard args={args} />

export const openDashboardCard: ToolCard = ({ args, isFinished }) => isFinished && <OpenDashboardCard args={args} />

export const navigationCard: ToolCard = ({ args, isFinished }) => isFinished && <NavigateToPageCard args={args} />

export const peopleFiltersCard: ToolCard = ({ isFinished }) => isFinished && <ApplyProspectingFiltersCard searchType="PERSON" />

export const companyFiltersCard: ToolCard = ({ isFinished }) => isFinished && <ApplyProspectingFiltersCard searchType="COMPANY" />

export const flowCard: ToolCard = ({ tool, isFinished }) => isFinished && <BuildFlowCard result={tool.output} />

/**
 * The badge waits for approval and finish together. A call without a readable name is shown as
 * 'Report'.
 */
export const newReportCard: ToolCard = (call) =>
  isSaved(call) && <InlineReportBadge reportName={readGenUIString(call.args, 'name') ?? 'Report'} reportId={call.args.report_id} />

export const editReportCard: ToolCard = (call) => {
  const { args, approvalStatus, isPending } = call
  const kind = getEditKind(args)
  // A preview is settled here in each case: a link while it is pending, the navigation card once
  // it is saved, and no card in between, as when it is approved but still running. A preview that
  // is rejected and no longer pending gets the ordinary row too.
  if (kind === 'preview') return isPending ? <PreviewEditReportLink args={args} /> : isSaved(call) && <EditReportNavCard args={args} />
  // A rejection shows at once, as there is nothing to wait for, while an approval shows only after
  // the call has finished. Without a status there is no card.
  return (
    approvalStatus &&
    (approvalStatus === 'rejected' || isSaved(call)) && <CompactEditReportCard args={args} kind={kind} status={approvalStatus} />
  )
}

/** An approval alone saves nothing: the backend has to have done it. */
function isSaved({ approvalStatus, isFinished }: ToolCall): boolean {
  return approvalStatus === 'approved' && isFinished
}
