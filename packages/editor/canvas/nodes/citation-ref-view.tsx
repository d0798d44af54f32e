import { NodeViewWrapper, ReactNodeViewRenderer, type ReactNodeViewProps } from '@tiptap/react'
import { citationRef } from '../../schema/nodes/citation-ref.ts'
import { useCitations } from './citations.tsx'

function CitationRefView({ node }: ReactNodeViewProps) {
  const { citations, showCitations, PopoverWrapper } = useCitations()
  if (!showCitations) return <NodeViewWrapper as="span" />

  const { citationNumber } = node.attrs
  const cited = citations.get(citationNumber) ?? []
  const label = (
    <sup
      className="citation-ref-trigger"
      data-citation-number={citationNumber}
      style={{ cursor: cited.length > 0 ? 'pointer' : 'default' }}
    >
      [{citationNumber ?? '?'}]
    </sup>
  )

  return (
    <NodeViewWrapper as="span" className="citation-ref-node">
      {PopoverWrapper && cited.length > 0 ? (
        <PopoverWrapper citationNumber={citationNumber} citations={cited}>
          {label}
        </PopoverWrapper>
      ) : (
        label
      )}
    </NodeViewWrapper>
  )
}

export const citationRefWithView = citationRef.extend({ addNodeView: () => ReactNodeViewRenderer(CitationRefView) })
