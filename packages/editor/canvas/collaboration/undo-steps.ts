import { Extension } from '@tiptap/core'
import { ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import type { XmlElement } from 'yjs'
import { sharedElementAt } from '../../document/shared-blocks.ts'

const MAX_STEP_MS = 3_000

/**
 * Has an undo take back one thing. Left alone, the shared document begins a new step only after a pause of half a second,
 * so that whoever types on without one would lose all of it at once.
 */
export const undoSteps = Extension.create<unknown, { block?: XmlElement; begunAt: number }>({
  name: 'undoSteps',
  addStorage: () => ({ begunAt: 0 }),

  onCreate() {
    yUndoPluginKey.getState(this.editor.state)?.undoManager.on('stack-item-added', () => (this.storage.begunAt = Date.now()))
  },

  dispatchTransaction({ transaction, next }) {
    const blockAtCaret = () => sharedElementAt(this.editor.state, this.editor.state.selection.$head)
    if (!transaction.docChanged || transaction.getMeta(ySyncPluginKey)) return next(transaction)
    const block = blockAtCaret()
    const isNewThing = block !== this.storage.block || Date.now() - this.storage.begunAt > MAX_STEP_MS
    if (isNewThing) yUndoPluginKey.getState(this.editor.state)?.undoManager.stopCapturing()
    next(transaction)
    // An empty note has no block yet.
    this.storage.block = block ?? blockAtCaret()
  }
})
