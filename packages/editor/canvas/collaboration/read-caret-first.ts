import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { yCursorPluginKey } from '@tiptap/y-tiptap'
import type { Doc, Transaction } from 'yjs'

function readCaret(view: EditorView): void {
  if (view.hasFocus()) view.dom.ownerDocument.dispatchEvent(new Event('selectionchange'))
}

/**
 * The browser tells of a moved caret only a moment later. A colleague's words or caret that are drawn in between would put it back,
 * and the next words would land in the old place. So the editor is made to look first.
 */
export const readCaretFirst = (ydoc: Doc) =>
  Extension.create({
    name: 'readCaretFirst',
    // Ahead of whatever else notes the selection before a change from afar.
    priority: 1001,

    dispatchTransaction({ transaction, next }) {
      const carets: unknown = transaction.getMeta(yCursorPluginKey)
      if (!carets) return next(transaction)
      readCaret(this.editor.view)
      next(this.editor.state.tr.setMeta(yCursorPluginKey, carets))
    },

    addProseMirrorPlugins: () => [
      new Plugin({
        view(view) {
          const beforeChange = ({ local }: Transaction) => !local && readCaret(view)
          ydoc.on('beforeTransaction', beforeChange)
          return { destroy: () => ydoc.off('beforeTransaction', beforeChange) }
        }
      })
    ]
  })
