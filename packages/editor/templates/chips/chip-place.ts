import type { NodeViewRendererProps } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'

/** Where a chip stands now, and what it holds. Nothing once it has left the document. */
export function locateChip({ editor, getPos, node: { type } }: NodeViewRendererProps): { pos: number; node: Node } | undefined {
  const pos = getPos()
  if (pos === undefined || editor.isDestroyed || pos >= editor.state.doc.content.size) return undefined
  const node = editor.state.doc.nodeAt(pos)
  return node?.type === type ? { pos, node } : undefined
}

/** Goes on writing behind a chip, or behind what `replace` puts in its place. */
export function leaveChip(chip: NodeViewRendererProps, replace?: (node: Node) => Node[]): void {
  const place = locateChip(chip)
  if (!place) return
  const { view, state, isEditable } = chip.editor
  const { tr } = state
  const end = place.pos + place.node.nodeSize
  if (replace && isEditable) tr.replaceWith(place.pos, end, replace(place.node))
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map(end))))
  view.focus()
}

/** A chip that was made in a read-only editor stays without clicks. */
export function onChipClick({ editor }: NodeViewRendererProps, element: HTMLElement, handle: () => void): void {
  if (!editor.options.editable) return
  element.addEventListener('click', (event) => {
    if (!editor.isEditable) return
    event.preventDefault()
    event.stopPropagation()
    handle()
  })
}
