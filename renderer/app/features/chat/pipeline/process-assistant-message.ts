/*
 * Builds a flat list of nodes from the parts of a message, hangs citations on them, settles their
 * states and only then folds them into groups. The later steps change the nodes in place, so their
 * order matters. The result also carries flags about tools and streaming, taken from the same
 * parts and nodes.
 */
import {
  ChatDataPartType,
  isBackgroundToolCall,
  isToolUIPart,
  type ChatMessagePart,
  type UIMessage
} from '#packages/chat-core/model/index.ts'
import { fieldsOf, readGenUIString } from '../tools/tool-input.ts'
import { isToolFinished, isToolRunning } from '../tools/tool-state.ts'
import { attachSourceCitations, extractAndAttachCitations } from './attach-citations.ts'
import { buildRenderSequence } from './build-render-sequence.ts'
import { compactRenderSequence } from './compact-render-sequence.ts'
import type { RenderNode, SubagentNode } from './render-nodes.ts'

interface ProcessingOptions {
  isCompacting?: boolean
  /** The turn has ended only to ask the user something. */
  waitsForUser?: boolean
  minCollapseCount?: number
}

/** Turns an answer into the nodes that are drawn. The message is left as it is, and what cannot be read is left out. */
export function processAssistantMessage(
  message: UIMessage,
  isChatStreaming: boolean,
  { isCompacting, waitsForUser, minCollapseCount }: ProcessingOptions = {}
) {
  const messageParts = (message.parts ?? []).filter(isTypedPart)
  const nodes = buildRenderSequence(messageParts)
  // Both must hold: in a chat that is streaming, a message with no node under way does not count
  // as streaming.
  const isStreaming = isChatStreaming && nodes.some(isUnderWay)
  const toolInvocations = messageParts.filter(isToolUIPart)
  // A tool that runs in the background does not hold back `shouldShowToolCalls`.
  const hasRunningTools = toolInvocations.some((call) => isToolRunning(call) && !isBackgroundToolCall(call))
  const hasCompletedTools = toolInvocations.some(isToolFinished)

  const citationSources = extractAndAttachCitations(messageParts, nodes)
  attachSourceCitations(messageParts, nodes)
  if (!isStreaming) normalizeStreamingStates(nodes, waitsForUser ? 'is waiting for you' : 'stopped')
  // This comes after the states are settled, because that step walks the flat list and does not
  // enter the children of a group. It takes the chat's flag and not the message's, so a group can
  // stay open between two steps, when no node is under way.
  const renderSequence = compactRenderSequence(nodes, isChatStreaming, minCollapseCount)
  // Added after the folding, so it stands last and outside any group.
  if (isCompacting) renderSequence.push({ kind: 'compaction', state: 'running' })

  const shouldShowToolCalls = hasCompletedTools && !hasRunningTools && !isStreaming
  return {
    renderSequence,
    toolInvocations,
    messageParts,
    citationSources,
    isStreaming,
    hasRunningTools,
    hasCompletedTools,
    shouldShowToolCalls
  }
}

/** The words with which the assistant takes a question up, before it answers. */
export function getInstantAck(parts: ChatMessagePart[]): { text: string; state: 'done' | 'streaming' } | undefined {
  // Without a text there is no acknowledgement. Any state other than 'done' counts as streaming, a
  // missing one too.
  const { data } = fieldsOf(parts.find(({ type }) => type === ChatDataPartType.InstantAck))
  const text = readGenUIString(data, 'text')
  return text ? { text, state: fieldsOf(data).state === 'done' ? 'done' : 'streaming' } : undefined
}

function isTypedPart(part: unknown): boolean {
  return typeof fieldsOf(part).type === 'string'
}

/**
 * Tool nodes have no state of their own, so a running tool does not count here; `hasRunningTools`
 * tells of it. The states of a group, 'buffering' and 'final', do not match either.
 */
function isUnderWay(node: RenderNode): boolean {
  return 'state' in node && (node.state === 'streaming' || node.state === 'running')
}

/** Ends what a turn has left under way. */
function normalizeStreamingStates(nodes: RenderNode[], outcome: SubagentNode['outcome']): void {
  // For nodes other than subagents the last argument is false, which `Object.assign` ignores, so
  // only subagents get an outcome.
  for (const node of nodes.filter(isUnderWay)) Object.assign(node, { state: 'done' }, node.kind === 'subagent' && { outcome })
}
