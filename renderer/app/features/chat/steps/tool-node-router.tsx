import type { ReactNode } from 'react'
import { getToolName, type ChatToolPart } from '#packages/chat-core/model/index.ts'
import { BuildFlowCard } from '../cards/build-flow-card.tsx'
import { CanvasReferenceCard, PresentOutputFilesCard } from '../cards/canvas-cards.tsx'
import { ComposeEmailCard } from '../cards/compose-email-card.tsx'
import { ApplyProspectingFiltersCard, NavigateToPageCard, OpenDashboardCard, OpenReportCard } from '../cards/link-cards.tsx'
import { CompactEditReportCard, EditReportNavCard, InlineReportBadge, PreviewEditReportLink } from '../cards/report-cards.tsx'
import { getEditKind } from '../message-text/report-tools.ts'
import type { ToolNode } from '../pipeline/render-nodes.ts'
import { fieldsOf, readGenUIString } from '../tools/tool-input.ts'
import { isToolFinished, isToolRunning } from '../tools/tool-state.ts'
import { ToolCallBlock } from './tool-call-block.tsx'
import { useDeferredCall, type DeferredCall } from './use-deferred-call.ts'

interface Call extends Partial<DeferredCall> {
  tool: ChatToolPart
  args: Record<string, unknown>
  isRunning: boolean
  isFinished: boolean
  chatId: string | null
  messageId: string
}

/** The tools that have a card. A call whose card is not due gets the ordinary row. */
const TOOL_CARDS = new Map(
  Object.entries<(call: Call) => ReactNode>({
    create_canvas: ({ tool, chatId, messageId, isRunning }) => (
      <CanvasReferenceCard chatId={chatId} messageId={messageId} toolInvocation={tool} isStreaming={isRunning} />
    ),
    compose_email: ({ tool, chatId, isFinished }) => isFinished && <ComposeEmailCard toolInvocation={tool} chatId={chatId} />,
    present_output_files: ({ tool, isRunning, isFinished }) =>
      (isRunning || isFinished) && <PresentOutputFilesCard toolInvocation={tool} isStreaming={isRunning} />,
    open_report: ({ args, isFinished }) => isFinished && <OpenReportCard args={args} />,
    open_dashboard: ({ args, isFinished }) => isFinished && <OpenDashboardCard args={args} />,
    navigate_to_page: ({ args, isFinished }) => isFinished && <NavigateToPageCard args={args} />,
    apply_people_prospecting_filters: ({ isFinished }) => isFinished && <ApplyProspectingFiltersCard searchType="PERSON" />,
    apply_company_prospecting_filters: ({ isFinished }) => isFinished && <ApplyProspectingFiltersCard searchType="COMPANY" />,
    build_flow: ({ tool, isFinished }) => isFinished && <BuildFlowCard result={tool.output} />,
    edit_report: editReportCard,
    create_report: (call) =>
      isSaved(call) && <InlineReportBadge reportName={readGenUIString(call.args, 'name') ?? 'Report'} reportId={call.args.report_id} />
  })
)

export function ToolNodeRouter({ node, chatId, messageId }: { node: ToolNode; chatId: string | null; messageId: string }) {
  const tool = node.toolInvocation
  const deferred = useDeferredCall(tool.toolCallId)
  const call = {
    ...deferred,
    tool,
    args: fieldsOf(tool.input),
    isRunning: isToolRunning(tool),
    isFinished: isToolFinished(tool),
    chatId,
    messageId
  }
  return TOOL_CARDS.get(getToolName(tool))?.(call) || <ToolCallBlock key={tool.toolCallId} node={node} />
}

/** An approval alone saves nothing: the backend has to have done it. */
function isSaved({ approvalStatus, isFinished }: Call): boolean {
  return approvalStatus === 'approved' && isFinished
}

function editReportCard(call: Call): ReactNode {
  const { args, approvalStatus, isPending } = call
  const kind = getEditKind(args)
  if (kind === 'preview') return isPending ? <PreviewEditReportLink args={args} /> : isSaved(call) && <EditReportNavCard args={args} />
  return (
    approvalStatus &&
    (approvalStatus === 'rejected' || isSaved(call)) && <CompactEditReportCard args={args} kind={kind} status={approvalStatus} />
  )
}
