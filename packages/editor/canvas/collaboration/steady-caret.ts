import { Plugin, TextSelection } from '@tiptap/pm/state'
import { relativePositionToAbsolutePosition, ySyncPluginKey } from '@tiptap/y-tiptap'
import type { ResolvedPos } from '@tiptap/pm/model'
import type { RelativePosition } from 'yjs'

/**
 * Keeps the selection with its words while somebody else writes in the same block.
 * The binding takes any change of that block's text for a move of the block, and puts the caret back at its old offset. What is typed
 * next would land in the middle of a word.
 */
export const steadyCaret = () =>
  new Plugin({
    appendTransaction(transactions, before, after) {
      const change = transactions.map((transaction) => transaction.getMeta(ySyncPluginKey)).find((meta) => meta?.isChangeOrigin)
      const binding = ySyncPluginKey.getState(after)?.binding
      const shared = binding?.beforeTransactionSelection
      if (!change || change.isUndoRedoOperation || !binding || shared?.type !== 'text') return null

      /** Where the shared document has this end of the selection now, if that is still in its block. */
      const follow = (end: RelativePosition | null, $was: ResolvedPos) => {
        const position = end && relativePositionToAbsolutePosition(binding.doc, binding.type, end, binding.mapping)
        if (position === null || position > after.doc.content.size) return undefined
        const $now = after.doc.resolve(position)
        return $now.parent.isTextblock && $now.parent.attrs.id === $was.parent.attrs.id ? $now : undefined
      }
      const selection = TextSelection.between(
        follow(shared.anchor, before.selection.$anchor) ?? after.selection.$anchor,
        follow(shared.head, before.selection.$head) ?? after.selection.$head
      )
      return selection.eq(after.selection) ? null : after.tr.setSelection(selection).setMeta(ySyncPluginKey, change)
    }
  })
