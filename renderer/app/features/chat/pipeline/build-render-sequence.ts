/*
 * Turns the parts of a message into the nodes to be drawn, in one pass and in their order. Most of
 * the work concerns subagents, which may appear as a tool call, as a series of events, or as both.
 * Events open, feed and end a node that is found by its subagent id, while the matching call tells
 * how the run came out. The calls are therefore gathered by agent before the pass begins.
 */
import {
  ChatDataPartType,
  COMPACTION_PART_TYPE,
  getHitlRequests,
  getToolName,
  isBackgroundToolCall,
  isSubagentTranscriptDataPart,
  isToolUIPart,
  optionalString,
  type ChatMessagePart,
  type ChatToolPart
} from '#packages/chat-core/model/index.ts'
import { fieldsOf } from '../tools/tool-input.ts'
import { GENERAL_SUBAGENT_AGENT_NAME, SUBAGENT_TOOL_TO_AGENT } from '../tools/tool-kinds.ts'
import { isToolFinished, isToolRunning } from '../tools/tool-state.ts'
import type { RenderNode, SubagentNode } from './render-nodes.ts'

const { SubagentStarted, SubagentProgress, SubagentEnded } = ChatDataPartType
const SUBAGENT_EVENT_TYPES: string[] = [SubagentStarted, SubagentProgress, SubagentEnded]
/**
 * A state that is not listed gives no outcome, which is also the case for a plain success.
 */
const OUTCOME_OF_STATE: Partial<Record<ChatToolPart['state'], SubagentNode['outcome']>> = {
  'output-error': 'failed',
  'output-denied': 'stopped'
}

/** The nodes of a message's parts, before any are grouped. */
export function buildRenderSequence(parts: ChatMessagePart[]): RenderNode[] {
  const nodes: RenderNode[] = []
  const subagents = new Map<unknown, SubagentNode>()
  // If there are events, they draw the subagents, and the calls of named agents are skipped so
  // that no run appears twice.
  const hasSubagentEvents = parts.some(({ type }) => SUBAGENT_EVENT_TYPES.includes(type))
  const callsByAgent = subagentCallsOf(parts)
  // Must be worked out before the loop, which takes the calls out of these same lists.
  const backgroundAgents = agentsRunningInBackground(callsByAgent)
  /** Subagents that have ended only to ask the user something. */
  const paused = new Set<SubagentNode>()
  // The ids of the calls under which something was asked of the user.
  const askers = parts.flatMap((part) => (getHitlRequests(part).length > 0 ? fieldsOf(part).parentToolCallId : []))
  let nextRid = 0
  // Registers the node by its id, so that later events find it. It counts as paused only while its
  // call is still running; once the call has finished, an end event is a real end.
  const addSubagent = (node: SubagentNode, call: ChatToolPart | undefined) => {
    nodes.push(node)
    subagents.set(node.subagentId, node)
    if (call && isToolRunning(call) && askers.includes(call.toolCallId)) paused.add(node)
  }

  for (const part of parts) {
    const fields = fieldsOf(part)
    const text = optionalString(fields.text) ?? ''
    // The last node, not the last part: reasoning on both sides of a blank text still joins into
    // one run.
    const last = nodes.at(-1)
    // Undefined when no start was seen for the id, and then progress and end events are ignored.
    const subagent = subagents.get(fields.subagentId)
    if (part.type === 'text') {
      // Blank text makes no node, and the placing of citations counts on exactly this test.
      if (text.trim()) nodes.push({ kind: 'text', text, state: part.state, citations: [] })
    } else if (part.type === 'reasoning') {
      // A joined run keeps the `rid` of its first piece and takes the state of its latest.
      // `useReasoningDurations` keeps its times under that number.
      if (last?.kind === 'reasoning') Object.assign(last, { text: joinReasoning(last.text, text), state: part.state })
      else nodes.push({ kind: 'reasoning', text, state: part.state, rid: nextRid++ })
    } else if (isToolUIPart(part)) {
      const agentName = SUBAGENT_TOOL_TO_AGENT.get(getToolName(part))
      if (!agentName) nodes.push({ kind: 'tool', toolInvocation: part })
      else if (agentName === GENERAL_SUBAGENT_AGENT_NAME || !hasSubagentEvents) addSubagent(subagentOfCall(part, agentName, parts), part)
    } else if (part.type === SubagentStarted) {
      const agentName = optionalString(fields.agentName) ?? ''
      // The events do not say how a run ended; the call that started it does.
      const call = callsByAgent.get(agentName)?.shift()
      addSubagent(subagentRun(optionalString(fields.subagentId) ?? '', agentName, call, backgroundAgents.has(agentName)), call)
    } else if (part.type === SubagentProgress) {
      subagent?.events.push(part)
    } else if (part.type === SubagentEnded) {
      // A paused subagent stays as it is, because it has more to do once the user has replied.
      if (subagent && !paused.has(subagent)) subagent.state = 'done'
    } else if (part.type === COMPACTION_PART_TYPE) {
      nodes.push({ kind: 'compaction', state: 'done' })
    }
  }
  return nodes
}

function joinReasoning(run: string, next: string): string {
  // Keeps a break between two pieces without piling up blank lines. 'a' and 'b' are joined by two
  // newlines; 'a' and a 'b' that begins with one newline keep just that one; if the first piece
  // ends in a newline, those leading the second are removed.
  if (run.endsWith('\n')) return run + next.replace(/^\n+/, '')
  return next.startsWith('\n') ? run + next : `${run}\n\n${next}`
}

function subagentRun(subagentId: string, agentName: string, call: ChatToolPart | undefined, inBackground: boolean): SubagentNode {
  const outcome = call && OUTCOME_OF_STATE[call.state]
  // A background call can finish while its agent is still at work, so its finish is not taken for
  // a result.
  const hasResult = call && isToolFinished(call) && !isBackgroundToolCall(call)
  // Without a call, and outside the background, a run starts as 'running' and waits for its end
  // event.
  const state = inBackground || outcome || hasResult ? 'done' : 'running'
  return { kind: 'subagent', subagentId, agentName, state, events: [], ...(outcome && { outcome }), ...(inBackground && { inBackground }) }
}

function subagentOfCall(call: ChatToolPart, agentName: string, parts: unknown[]): SubagentNode {
  // The id of the call doubles as the subagent id, and the transcript is found by the same id. It
  // stays undefined when no part carries it.
  return {
    ...subagentRun(call.toolCallId, agentName, call, isBackgroundToolCall(call)),
    description: optionalString(fieldsOf(call.input).description) ?? undefined,
    transcript: parts.filter(isSubagentTranscriptDataPart).find(({ id }) => id === call.toolCallId)?.data.parts
  }
}

function subagentCallsOf(parts: ChatMessagePart[]): Map<string, ChatToolPart[]> {
  const calls = parts.filter(isToolUIPart)
  // Each agent gets an entry, with an empty list if it was not called.
  return new Map([...SUBAGENT_TOOL_TO_AGENT].map(([toolName, agent]) => [agent, calls.filter((call) => getToolName(call) === toolName)]))
}

/** One call in the foreground is enough for an agent not to count. */
function agentsRunningInBackground(callsByAgent: Map<string, ChatToolPart[]>): Set<string> {
  // The length is tested because `every` is true for an empty list, which would put agents without
  // calls in the background.
  return new Set([...callsByAgent].flatMap(([agent, calls]) => (calls.length > 0 && calls.every(isBackgroundToolCall) ? agent : [])))
}
