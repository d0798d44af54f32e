/*
 * Decides what a tool call in the chat is drawn as. The call's state, its input and its place in
 * any approval or external answer are gathered into one object, which goes to the card listed for
 * the tool's name. Where there is no entry, no card, or a card that returns nothing, the node goes
 * to the ordinary row instead.
 */
import { getToolName } from '#packages/chat-core/model/index.ts'
import type { ToolNode } from '../pipeline/render-nodes.ts'
import { CHAT_TOOLS } from '../tools/chat-tools.ts'
import { fieldsOf } from '../tools/tool-input.ts'
import { isToolFinished, isToolRunning } from '../tools/tool-state.ts'
import { ToolCallBlock } from './tool-call-block.tsx'
import { useDeferredCall } from './use-deferred-call.ts'

/** Draws a call's card, or the ordinary row where the tool has none, or none that is due. */
export function ToolNodeRouter({ node, chatId, messageId }: { node: ToolNode; chatId: string | null; messageId: string }) {
  const tool = node.toolInvocation
  const deferred = useDeferredCall(tool.toolCallId)
  // Spreading undefined adds no fields, so for a call that never waited on the user the card finds
  // no `deferredKind`, `isPending` or `onPress`.
  const call = {
    ...deferred,
    tool,
    args: fieldsOf(tool.input),
    isRunning: isToolRunning(tool),
    isFinished: isToolFinished(tool),
    chatId,
    messageId
  }
  // The card is called as a plain function and not mounted as a component, so a hook inside it
  // would run as one of this component's own, and only for some tools. `||` also lets a card
  // decline by returning null or false. The key gives the row fresh state when the node's call
  // changes.
  return CHAT_TOOLS.get(getToolName(tool))?.card?.(call) || <ToolCallBlock key={tool.toolCallId} node={node} />
}
