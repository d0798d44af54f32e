import { Extension } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { getRelativeSelection, ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import type { XmlElement } from 'yjs'
import { bindingOf, sharedElementAt } from '../../document/shared-blocks.ts'

const MAX_STEP_MS = 3_000

/** Whether a change writes or deletes at the caret. Much of that in a row is one thing; a paste or a new format is one by itself. */
function isWriting(change: Transaction): boolean {
  return change.steps.every((step) => step instanceof ReplaceStep) && !change.getMeta('paste')
}

interface LatestStep {
  block?: XmlElement
  begunAt: number
  wasWriting: boolean
}

/**
 * Has an undo take back one thing, and put the caret back to where it was before that.
 * Left alone, the shared document begins a new step only after a pause of half a second, so that whoever types on without one would lose
 * all of it at once. And it looks for the caret only when a new block has got its name, which is too late.
 */
export const undoSteps = Extension.create<unknown, LatestStep>({
  name: 'undoSteps',
  addStorage: () => ({ begunAt: 0, wasWriting: false }),

  dispatchTransaction({ transaction, next }) {
    const { editor, storage } = this
    if (!transaction.docChanged || transaction.getMeta(ySyncPluginKey)) return next(transaction)
    const { undoManager } = yUndoPluginKey.getState(editor.state)!
    const binding = bindingOf(editor.state)!
    const caret = getRelativeSelection(binding, editor.state)
    const blockAtCaret = () => sharedElementAt(editor.state, editor.state.selection.$head)
    const block = blockAtCaret()
    const latest = undoManager.undoStack.at(-1)
    const goesOn =
      storage.wasWriting &&
      isWriting(transaction) &&
      editor.state.selection.empty &&
      block === storage.block &&
      Date.now() - storage.begunAt <= MAX_STEP_MS
    if (!goesOn) undoManager.stopCapturing()
    next(transaction)

    const step = undoManager.undoStack.at(-1)
    if (step && step !== latest) {
      step.meta.set(binding, caret)
      storage.begunAt = Date.now()
    }
    // An empty note has no block yet.
    storage.block = block ?? blockAtCaret()
    storage.wasWriting = isWriting(transaction)
  }
})
