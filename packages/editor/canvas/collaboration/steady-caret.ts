import { Plugin, Selection, TextSelection, type EditorState } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { relativePositionToAbsolutePosition, ySyncPluginKey } from '@tiptap/y-tiptap'
import type { ResolvedPos } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { RelativePosition, type Doc, type Transaction as SharedChange } from 'yjs'
import { resolveTable } from '../../tables/grid/table-grid.ts'

/**
 * The browser tells of a moved caret only a moment later. A colleague's words or caret that are drawn in between would put it back,
 * and the next words would land in the old place. So the editor is made to look first.
 */
export function readCaret(view: EditorView): void {
  if (view.hasFocus()) view.dom.ownerDocument.dispatchEvent(new Event('selectionchange'))
}

/**
 * Keeps the caret where its writer left it when the editor gets the keyboard back by Tab or from a dialog. The browser puts it at the
 * note's top then. The editor would correct that a moment later, but takes it for the writer's wish when the page is too busy.
 */
function keepCaretOnFocus(view: EditorView): void {
  // A press has its own place, which the browser looks for after this.
  if (view.dom.contains(view.dom.ownerDocument.getSelection()!.anchorNode)) view.focus()
}

/**
 * Keeps the selection with its words while somebody else writes in the same block.
 * The binding takes any change of that block's text for a move of the block, and puts the caret back at its old offset. What is typed
 * next would land in the middle of a word.
 */
export const steadyCaret = (ydoc: Doc) =>
  new Plugin({
    props: { handleDOMEvents: { focus: keepCaretOnFocus } },
    view(view) {
      const beforeChange = ({ local }: SharedChange) => !local && readCaret(view)
      ydoc.on('beforeTransaction', beforeChange)
      return { destroy: () => ydoc.off('beforeTransaction', beforeChange) }
    },
    appendTransaction(transactions, before, after) {
      const change = transactions.map((transaction) => transaction.getMeta(ySyncPluginKey)).find((meta) => meta?.isChangeOrigin)
      const binding = ySyncPluginKey.getState(after)?.binding
      const shared = binding?.beforeTransactionSelection
      if (!change || change.isUndoRedoOperation || !binding) return null
      const select = (selection?: Selection) =>
        !selection || selection.eq(after.selection) ? null : after.tr.setSelection(selection).setMeta(ySyncPluginKey, change)
      if (before.selection instanceof CellSelection) return select(sameCells(before.selection, after))
      if (shared?.type !== 'text') return null

      /** Where the shared document has this end of the selection now, if that is still in its block. */
      const follow = (end: RelativePosition | null, $was: ResolvedPos) => {
        // Of an empty line the binding remembers the end, which is behind the first letter that somebody else writes there.
        const place = end?.item === null ? new RelativePosition(end.type, end.tname, null, -1) : end
        const position = place && relativePositionToAbsolutePosition(binding.doc, binding.type, place, binding.mapping)
        if (position === null || position > after.doc.content.size) return undefined
        const $now = after.doc.resolve(position)
        if (!$now.parent.isTextblock || $now.parent.attrs.id !== $was.parent.attrs.id) return undefined
        return followBrokenLine($was, after.doc.resolve($now.end())) ?? $now
      }
      const selection = TextSelection.between(
        follow(shared.anchor, before.selection.$anchor) ?? after.selection.$anchor,
        follow(shared.head, before.selection.$head) ?? after.selection.$head
      )
      return select(selection)
    }
  })

/** Where the caret's words are when somebody has broken the line before them. The shared document deletes them and holds a copy below. */
function followBrokenLine($was: ResolvedPos, $break: ResolvedPos): ResolvedPos | undefined {
  const offset = $was.parentOffset - $break.parentOffset
  const $below = offset > 0 ? Selection.findFrom($break.doc.resolve($break.after()), 1, true)?.$head : undefined
  return $below?.parent.content.eq($was.parent.content.cut($break.parentOffset)) ? $break.doc.resolve($below.start() + offset) : undefined
}

/** The binding turns selected cells into selected text, in the same table, at every change from afar. */
function sameCells({ $anchorCell, $headCell }: CellSelection, after: EditorState): CellSelection | undefined {
  const cells = resolveTable(after)?.cells
  const [anchor, head] = [$anchorCell, $headCell].map(({ nodeAfter: node }) => {
    const id = node?.firstChild?.attrs.id
    return cells?.find((cell) => (id ? cell.node.firstChild?.attrs.id === id : cell.node === node))
  })
  return anchor && head && CellSelection.create(after.doc, anchor.pos!, head.pos)
}
