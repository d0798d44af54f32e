/*
 * Draws a group of steps as one line. While the group is buffering, the line names only its last
 * child; after that the title becomes a disclosure that holds all of them. The children are drawn
 * through a callback, so this module needs no import of render-node.tsx, which itself imports this
 * one.
 */
import { Brain, Wrench } from 'lucide-react'
import type { ReactNode } from 'react'
import { getToolName } from '#packages/chat-core/model/index.ts'
import type { CollapsedNode, RenderNode } from '../pipeline/render-nodes.ts'
import { getToolMeta } from '../tools/tool-metadata.ts'
import { isToolFinished } from '../tools/tool-state.ts'
import { RunningLabel, StepDisclosure, StepRow } from './step-row.tsx'

const ICONS = { reasoning: Brain, tool: Wrench }

interface CollapsedGroupBlockProps extends Pick<CollapsedNode, 'title' | 'state'> {
  childNodes: RenderNode[]
  renderChild: (node: RenderNode, key: string) => ReactNode
}

/** Several steps in one line: the latest while they go on, then their number, which opens to show them. */
export function CollapsedGroupBlock({ title, state, childNodes, renderChild }: CollapsedGroupBlockProps) {
  if (state === 'buffering') {
    const { label, icon } = getLatestLabel(childNodes)
    return (
      <StepRow icon={ICONS[icon]}>
        <RunningLabel>{label}</RunningLabel>
      </StepRow>
    )
  }
  return (
    <StepDisclosure label={title}>
      <div className="mt-2 ml-1.5 flex flex-col gap-2 border-l pl-4">
        {childNodes.map((node, place) => renderChild(node, `collapsed-${place}`))}
      </div>
    </StepDisclosure>
  )
}

function getLatestLabel(nodes: RenderNode[]): { label: string; icon: keyof typeof ICONS } {
  const last = nodes.at(-1)
  // An empty group, or one that ends in neither a tool nor reasoning, reads 'Gathering context
  // ...' and has the reasoning icon too. A tool without metadata falls back to 'Done' or
  // 'Working...'.
  if (last?.kind !== 'tool') return { label: last?.kind === 'reasoning' ? 'Thinking ...' : 'Gathering context ...', icon: 'reasoning' }
  const meta = getToolMeta(getToolName(last.toolInvocation), last.toolInvocation.input)
  return { label: isToolFinished(last.toolInvocation) ? (meta?.finished ?? 'Done') : (meta?.running ?? 'Working...'), icon: 'tool' }
}
