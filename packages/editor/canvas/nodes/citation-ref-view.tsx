/*
 * Draws a citation reference as a number in brackets and lets the keyboard open its popover. The
 * view takes the records for its number from the citations context and wraps the label only if
 * there are some. Enter on a selected reference is seen twice: a listener of the view opens the
 * popover, and the plugin keeps the editor from replacing the node.
 */
import { isNodeSelection } from '@tiptap/core'
import { Plugin, TextSelection, type EditorState } from '@tiptap/pm/state'
import { NodeViewWrapper, ReactNodeViewRenderer, type ReactNodeViewProps } from '@tiptap/react'
import { useEffect, useState } from 'react'
import { isWritingKey } from '#packages/ui/index.ts'
import { citationRef } from '../../schema/nodes/citation-ref.ts'
import { useCitations } from './citations.tsx'

/**
 * Compared by name, which the extended node below shares with the schema's own.
 */
const isReferenceSelected = ({ selection }: EditorState) => isNodeSelection(selection) && selection.node.type.name === citationRef.name

/** Whether Enter was the latest key on the reference, which the arrow keys select. */
function useOpenedByEnter({ editor, selected }: ReactNodeViewProps): boolean {
  const [isOpen, setIsOpen] = useState(false)
  useEffect(() => {
    if (!selected) return
    const listening = new AbortController()
    // In the capture phase the listener runs before the editor's own, and so reads the selection
    // as it was before the key took effect.
    const options = { capture: true, signal: listening.signal }
    // Any other key closes the popover again.
    const handleKey = ({ key }: KeyboardEvent) => setIsOpen(key === 'Enter' && isReferenceSelected(editor.state))
    editor.view.dom.addEventListener('keydown', handleKey, options)
    // The reference stays selected while its writer is elsewhere, maybe on another tab.
    editor.view.dom.addEventListener('blur', () => setIsOpen(false), options)
    // Without the reset, a reference that is selected a second time would open at once.
    return () => {
      listening.abort()
      setIsOpen(false)
    }
  }, [editor, selected])
  return isOpen
}

function CitationRefView(props: ReactNodeViewProps) {
  const { node } = props
  const isOpen = useOpenedByEnter(props)
  const { citations, showCitations, PopoverWrapper } = useCitations()
  // The node stays in the document and merely shows nothing.
  if (!showCitations) return <NodeViewWrapper as="span" />

  const { citationNumber } = node.attrs
  // An unknown number gives an empty list, and the label then stands without a popover.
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
        <PopoverWrapper citationNumber={citationNumber} citations={cited} isOpen={isOpen}>
          {label}
        </PopoverWrapper>
      ) : (
        label
      )}
    </NodeViewWrapper>
  )
}

/** Left alone, Enter and whatever is typed on a selected reference would replace it. */
const keepReferences = new Plugin({
  props: {
    handleDOMEvents: {
      keydown({ state, dispatch }, event) {
        if (!isReferenceSelected(state)) return false
        if (event.key === 'Enter') {
          // Returning true stops ProseMirror but not the browser, so the default has to be
          // prevented here too.
          event.preventDefault()
          return true
        }
        // A reference selected from 5 to 6 leaves the caret at 6. The false below then lets the
        // same key write its character there.
        if (isWritingKey(event)) dispatch(state.tr.setSelection(TextSelection.create(state.doc, state.selection.to)))
        return false
      }
    }
  }
})

export const citationRefWithView = citationRef.extend({
  addNodeView: () => ReactNodeViewRenderer(CitationRefView),
  addProseMirrorPlugins: () => [keepReferences]
})
