/*
 * Chooses how a tool call appears by going through the cases in order: a reconnect prompt, a
 * failure, a deferred card, a refused call, an email template and at last a plain row. The first
 * match wins, so moving a branch changes which calls reach the later ones.
 */
import { getToolName } from '#packages/chat-core/model/index.ts'
import { getDisplayName } from '../approvals/approval-title.ts'
import { DeferredToolCard } from '../cards/deferred-tool-card.tsx'
import { EmailTemplateCard } from '../cards/email-template-card.tsx'
import { McpReconnectPrompt, tryParseMcpReconnectCard } from '../cards/mcp-reconnect-prompt.tsx'
import { extractErrorText, truncate } from '../message-text/tool-text.ts'
import type { ToolNode } from '../pipeline/render-nodes.ts'
import { getToolIcon } from '../tools/chat-tools.ts'
import { readGenUIString } from '../tools/tool-input.ts'
import { resolveDynamicLabel } from '../tools/tool-metadata.ts'
import { isToolFinished, isToolRunning } from '../tools/tool-state.ts'
import { RunningLabel, StepRow } from './step-row.tsx'
import { useDeferredCall } from './use-deferred-call.ts'
import { useMinVisibleRunning } from './use-min-visible.ts'

const EMAIL_TEMPLATE_TOOL_NAMES = ['use_email_template', 'render_email_template']
/** These answer with text from outside, which must not be able to speak as the app. */
const OUTSIDE_TEXT_TOOL_NAMES = ['web_fetch', 'read_file', 'run_bash_command', 'execute_python_code']

/** The row of a tool call that has no card of its own. */
export function ToolCallBlock({ node: { toolInvocation: tool } }: { node: ToolNode }) {
  const name = getToolName(tool)
  const icon = getToolIcon(name)
  const labels = resolveDynamicLabel(name, tool.input)
  // This hook and the next stand above the early returns, because React needs the same hooks in
  // the same order on every render.
  const deferred = useDeferredCall(tool.toolCallId)
  const showsRunning = useMinVisibleRunning(isToolRunning(tool), isToolFinished(tool))

  // The name is checked before the output is parsed, so text from read_file that has the shape of
  // a reconnect card goes on to the branches below.
  const reconnect = isToolFinished(tool) && !OUTSIDE_TEXT_TOOL_NAMES.includes(name) && tryParseMcpReconnectCard(tool.output)
  if (reconnect) return <McpReconnectPrompt card={reconnect} />
  // A refusal can arrive as an error too, but it is the user's own doing.
  if (tool.state === 'output-error' && deferred?.approvalStatus !== 'rejected' && (labels || deferred)) {
    const errorText = truncate(extractErrorText(tool))
    return (
      <StepRow icon={icon} className="text-error">
        {getDisplayName(name, readGenUIString(tool.input, 'object_display_name'))} · Failed
        {errorText && (
          <pre className="mt-1 rounded-card border border-(--alert-error-border) bg-error/30 px-2 py-1.5 text-caption whitespace-pre-wrap select-text">
            {errorText}
          </pre>
        )}
      </StepRow>
    )
  }
  // A rejected call that ended in an error comes here too, because the branch above leaves it out,
  // and its card can then show the rejection.
  if (deferred)
    return <DeferredToolCard toolName={name} {...deferred} objectDisplayName={readGenUIString(tool.input, 'object_display_name')} />
  // A tool with neither labels nor a deferred entry draws nothing, even when it failed, since the
  // error branch asks for one of the two.
  if (!labels) return null
  if (tool.state === 'output-denied') {
    // A denied call shows its finished label struck through, as work that was not done.
    return (
      <StepRow icon={icon} className="opacity-70">
        <s>{labels.finished}</s>
      </StepRow>
    )
  }
  if (EMAIL_TEMPLATE_TOOL_NAMES.includes(name)) {
    return <EmailTemplateCard tool={tool} runningLabel={labels.running} finishedLabel={labels.finished} displayRunning={showsRunning} />
  }
  // Follows showsRunning and not the tool's state directly, so the label changes when that hook
  // says so.
  return <StepRow icon={icon}>{showsRunning ? <RunningLabel>{labels.running}</RunningLabel> : labels.finished}</StepRow>
}
