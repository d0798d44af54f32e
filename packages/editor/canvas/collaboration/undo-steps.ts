import { Extension } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import type { XmlElement } from 'yjs'
import { sharedElementAt } from '../../document/shared-blocks.ts'

const MAX_STEP_MS = 3_000

/** Whether a change writes or deletes at the caret. Much of that in a row is one thing; a paste or a new format is one by itself. */
function isWriting(change: Transaction): boolean {
  return change.steps.every((step) => step instanceof ReplaceStep) && !change.getMeta('paste')
}

/**
 * Has an undo take back one thing. Left alone, the shared document begins a new step only after a pause of half a second,
 * so that whoever types on without one would lose all of it at once.
 */
export const undoSteps = Extension.create<unknown, { block?: XmlElement; begunAt: number; wasWriting: boolean }>({
  name: 'undoSteps',
  addStorage: () => ({ begunAt: 0, wasWriting: false }),

  onCreate() {
    yUndoPluginKey.getState(this.editor.state)?.undoManager.on('stack-item-added', () => (this.storage.begunAt = Date.now()))
  },

  dispatchTransaction({ transaction, next }) {
    const { editor, storage } = this
    const blockAtCaret = () => sharedElementAt(editor.state, editor.state.selection.$head)
    if (!transaction.docChanged || transaction.getMeta(ySyncPluginKey)) return next(transaction)
    const block = blockAtCaret()
    const goesOn =
      storage.wasWriting &&
      isWriting(transaction) &&
      editor.state.selection.empty &&
      block === storage.block &&
      Date.now() - storage.begunAt <= MAX_STEP_MS
    if (!goesOn) yUndoPluginKey.getState(editor.state)?.undoManager.stopCapturing()
    next(transaction)
    // An empty note has no block yet.
    storage.block = block ?? blockAtCaret()
    storage.wasWriting = isWriting(transaction)
  }
})
