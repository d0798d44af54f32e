/*
 * Maps each kind of node to the component that draws it. Collapsed groups call back into the same
 * function for their children, so groups at any depth share one context. The caller supplies the
 * key, because nodes are drawn as list items.
 */
import type { ReactNode } from 'react'
import { ChatMarkdown } from '../markdown/chat-markdown.tsx'
import type { RenderNode } from '../pipeline/render-nodes.ts'
import { CollapsedGroupBlock } from './collapsed-group-block.tsx'
import { CompactionBlock } from './compaction-block.tsx'
import { ReasoningBlock } from './reasoning-block.tsx'
import { SubagentCard } from './subagent-card.tsx'
import { ToolNodeRouter } from './tool-node-router.tsx'

interface RenderContext {
  chatId: string | null
  messageId: string
  /**
   * May give undefined, in which case the reasoning block shows no time.
   */
  getReasoningDuration: (rid: number) => number | undefined
}

/** Draws one node of an answer. */
export function renderNode(node: RenderNode, key: string, context: RenderContext): ReactNode {
  switch (node.kind) {
    // Text of nothing but whitespace trims to an empty string, which React draws as nothing, so no
    // empty markdown block appears.
    case 'text':
      return (
        node.text.trim() && <ChatMarkdown key={key} text={node.text} citations={node.citations} isStreaming={node.state === 'streaming'} />
      )
    case 'reasoning':
      return <ReasoningBlock key={key} text={node.text} state={node.state} durationMs={context.getReasoningDuration(node.rid)} />
    case 'tool':
      return <ToolNodeRouter key={key} node={node} chatId={context.chatId} messageId={context.messageId} />
    case 'collapsed':
      return (
        <CollapsedGroupBlock
          key={key}
          title={node.title}
          state={node.state}
          childNodes={node.children}
          renderChild={(child, childKey) => renderNode(child, childKey, context)}
        />
      )
    case 'compaction':
      return <CompactionBlock key={key} state={node.state} />
    case 'subagent':
      return <SubagentCard key={key} {...node} />
    // This kind has no drawing of its own here; the explicit null keeps it out of the answer.
    case 'sequence-builder':
      return null
  }
}
