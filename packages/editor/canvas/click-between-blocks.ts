import { Extension } from '@tiptap/core'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import type { ResolvedPos } from '@tiptap/pm/model'

/** A click between two blocks goes to the nearer line. The browser puts the caret at the start of the lower one, wherever the pointer is. */
export const clickBetweenBlocks = Extension.create({
  name: 'clickBetweenBlocks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleClick(view, pos, { target, clientX, clientY, shiftKey }) {
          const { doc, tr } = view.state
          const $pos = isInTable(target) ? doc.resolve(pos) : outOfTable(view, pos, clientY)
          if (shiftKey || $pos.parent.isTextblock || $pos.nodeBefore?.isAtom || $pos.nodeAfter?.isAtom) return false
          const [above, below] = ([-1, 1] as const).map((direction) => {
            const end = Selection.findFrom($pos, direction, true)
            if (!end) return undefined
            const { top, bottom } = view.coordsAtPos(end.head)
            return { top, bottom, rowEnd: rowEndAt(view, end.head) }
          })
          // Where nobody has written yet, a table can be the last block.
          if ($pos.depth === 0 && above && !below && clientY > above.bottom && view.editable) return beginLineBelow(view)
          if (!above || !below || clientY < above.bottom || clientY > below.top) return false
          const line = clientY - above.bottom < below.top - clientY ? above : below
          const place = view.posAtCoords({ left: Math.min(clientX, line.rowEnd), top: (line.top + line.bottom) / 2 })
          if (place) view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(place.pos))))
          return place !== null
        }
      }
    })
  ]
})

function beginLineBelow({ state, dispatch }: EditorView): boolean {
  const { doc, schema, tr } = state
  tr.insert(doc.content.size, schema.node('paragraph'))
  dispatch(tr.setSelection(Selection.atEnd(tr.doc)))
  return true
}

const isInTable = (target: EventTarget | null) => target instanceof Element && target.closest('table') !== null

/** Beside a table the browser finds the last cell, also for a pointer above or below the table. */
function outOfTable(view: EditorView, pos: number, clientY: number): ResolvedPos {
  const { doc } = view.state
  const $pos = doc.resolve(pos)
  const table = view.domAtPos(pos).node.parentElement?.closest('table')?.getBoundingClientRect()
  if (!table || (clientY >= table.top && clientY <= table.bottom)) return $pos
  return doc.resolve(clientY < table.top ? $pos.before(1) : $pos.after(1))
}

function rowEndAt(view: EditorView, pos: number): number {
  const lastCell = view.domAtPos(pos).node.parentElement?.closest('tr')?.lastElementChild
  return lastCell ? lastCell.getBoundingClientRect().right - 1 : Infinity
}
