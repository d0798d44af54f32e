import type { ChatMessagePart, ChatToolPart, SourceCitation, SubagentTranscriptEntry } from '#packages/chat-core/model/index.ts'
import type { InlineCitation } from './inline-citation.ts'

/** A message from the stored history has none. */
type WritingState = 'streaming' | 'done' | undefined

export interface TextNode {
  kind: 'text'
  text: string
  state: WritingState
  /** Their spans index this node's own text. */
  citations: InlineCitation[]
  sourceCitations?: Omit<SourceCitation, 'anchor'>[]
}

export interface ReasoningNode {
  kind: 'reasoning'
  text: string
  state: WritingState
  /** The run's number within its message, which stays as the message grows. */
  rid: number
}

export interface ToolNode {
  kind: 'tool'
  toolInvocation: ChatToolPart
}

export interface SubagentNode {
  kind: 'subagent'
  subagentId: string
  agentName: string
  state: 'running' | 'done'
  /** Why a run that does not go on has brought no result. */
  outcome?: 'failed' | 'stopped' | 'is waiting for you'
  inBackground?: true
  events: ChatMessagePart[]
  description?: string
  transcript?: SubagentTranscriptEntry[]
}

export interface CollapsedNode {
  kind: 'collapsed'
  title: string
  state: 'buffering' | 'final'
  children: RenderNode[]
}

export interface SequenceBuilderNode {
  kind: 'sequence-builder'
  steps: { toolInvocation: ChatToolPart; stepNumber: number }[]
  sequenceId?: string
}

/** One block of an answer as it is drawn. */
export type RenderNode =
  | TextNode
  | ReasoningNode
  | ToolNode
  | SubagentNode
  | CollapsedNode
  | SequenceBuilderNode
  | { kind: 'compaction'; state: 'running' | 'done' }

/** The nodes with the children of their groups in the groups' place. */
export function ungrouped(nodes: RenderNode[]): RenderNode[] {
  return nodes.flatMap((node) => (node.kind === 'collapsed' ? node.children : node))
}
