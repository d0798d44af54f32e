import { isChangeOrigin } from '@tiptap/extension-collaboration'
import { TrailingNode } from '@tiptap/extensions'
import { Plugin } from '@tiptap/pm/state'

/**
 * Ends a note with an empty line to go on in, when somebody writes there. The library adds one to each note that is only looked at, too, if it
 * ends with a list or a table.
 */
export const trailingLine = TrailingNode.extend({
  addProseMirrorPlugins() {
    return (this.parent?.() ?? []).map(({ spec }) => {
      const { appendTransaction } = spec
      return new Plugin({
        ...spec,
        appendTransaction(transactions, before, after) {
          const isWritten = transactions.some((transaction) => transaction.docChanged && !isChangeOrigin(transaction))
          return isWritten ? appendTransaction?.call(this, transactions, before, after) : null
        }
      })
    })
  }
})
