import { isChangeOrigin } from '@tiptap/extension-collaboration'
import { TrailingNode } from '@tiptap/extensions'
import { Plugin } from '@tiptap/pm/state'

/**
 * Ends a note with an empty line to go on in, as soon as somebody has put the caret there. The library adds one to each note that is only
 * looked at, too, if it ends with a list or a table.
 */
export const trailingLine = TrailingNode.extend({
  addProseMirrorPlugins() {
    return (this.parent?.() ?? []).map(({ spec }) => {
      const { appendTransaction } = spec
      return new Plugin({
        ...spec,
        appendTransaction(transactions, before, after) {
          const isWritten = transactions.some((transaction) => transaction.docChanged && !isChangeOrigin(transaction))
          const isEntered = transactions.some((transaction) => transaction.getMeta('focus'))
          if (!isWritten && !isEntered) return null
          const line = appendTransaction?.call(this, transactions, before, after)
          if (isWritten || !line) return line
          // Whoever takes back their last word takes back just that. To name the line later would be a step of its own.
          return line.setNodeAttribute(after.doc.content.size, 'id', crypto.randomUUID()).setMeta('addToHistory', false)
        }
      })
    })
  }
})
