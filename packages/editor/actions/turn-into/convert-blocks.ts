import { isNodeSelection, type Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import { cellAround } from '@tiptap/pm/tables'
import { isImageSelected } from '../../document/read-selection.ts'

export function canConvertBlocks(editor: Editor): boolean {
  const { empty, $anchor } = editor.state.selection
  return !isImageSelected(editor) && (!empty || $anchor.depth > 0)
}

interface Conversion {
  isActive: (editor: Editor) => boolean
  apply: (editor: Editor) => unknown
  /** Takes the selected text out of the type again. Without it, its blocks become plain paragraphs. */
  revert?: (editor: Editor) => unknown
  /** A bare cursor means the block that it stands in, and not the whole list or quote around that. */
  keepsToCursor?: boolean
}

/** Toggles a block type at the selection, and leaves the cursor at the end of its text. */
export function convertBlocks(editor: Editor, { isActive, apply, revert = toPlainParagraphs, keepsToCursor }: Conversion): boolean {
  const { selection } = editor.state
  // In a table, the top-level block would be all of its cells.
  if (selection.empty && !keepsToCursor && !cellAround(selection.$anchor)) editor.commands.setNodeSelection(selection.$anchor.before(1))
  const wasActive = isActive(editor)

  // Each step is a transaction of its own: the framework's clearing misplaces its work when steps precede it.
  const isWholeBlock = selectTextOfSelectedNode(editor)
  if (isWholeBlock) toPlainParagraphs(editor)
  if (!wasActive) apply(editor)
  else if (!isWholeBlock) revert(editor)

  editor.chain().focus().selectTextblockEnd().run()
  return true
}

export const toPlainParagraphs = (editor: Editor) => editor.commands.clearNodes()

function selectTextOfSelectedNode({ state: { selection, doc, tr }, view }: Editor): boolean {
  if (!isNodeSelection(selection) || selection.node.isLeaf) return false
  view.dispatch(tr.setSelection(TextSelection.between(doc.resolve(selection.from + 1), doc.resolve(selection.to - 1))))
  return true
}

function textOf(node: Node): string {
  if (node.type.name === 'citationRef') return `[${node.attrs.citationNumber}]`
  return node.type.spec.toText?.({ node }) ?? node.attrs.latex ?? ''
}

/** A code block holds only text, and would drop the emoji, formulas and citations of the selected blocks. */
export function spellOutInlineNodes({ state: { selection, doc, tr }, view }: Editor): void {
  doc.nodesBetween(selection.from, selection.to, (block, blockPos) => {
    if (!block.isTextblock) return true
    block.forEach((node, offset) => {
      if (node.isText || node.type.spec.linebreakReplacement) return
      const pos = tr.mapping.map(blockPos + 1 + offset)
      tr.insertText(textOf(node), pos, pos + node.nodeSize)
    })
    return false
  })
  view.dispatch(tr)
}
