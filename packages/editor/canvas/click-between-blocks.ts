import { Extension } from '@tiptap/core'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'

/** A click between two blocks goes to the nearer line. The browser puts the caret at the start of the lower one, wherever the pointer is. */
export const clickBetweenBlocks = Extension.create({
  name: 'clickBetweenBlocks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleClick(view, pos, { clientX: left, clientY, shiftKey }) {
          const { doc, tr } = view.state
          const $pos = doc.resolve(pos)
          if (shiftKey || $pos.parent.isTextblock || $pos.nodeBefore?.isAtom || $pos.nodeAfter?.isAtom) return false
          const [above, below] = ([-1, 1] as const).map((direction) => {
            const end = Selection.findFrom($pos, direction, true)
            return end && view.coordsAtPos(end.head)
          })
          if (!above || !below || clientY < above.bottom || clientY > below.top) return false
          const line = clientY - above.bottom < below.top - clientY ? above : below
          const place = view.posAtCoords({ left, top: (line.top + line.bottom) / 2 })
          if (place) view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(place.pos))))
          return place !== null
        }
      }
    })
  ]
})
