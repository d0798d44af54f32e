import type { Editor } from '@tiptap/core'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import { getRelativeSelection, yUndoPluginKey } from '@tiptap/y-tiptap'
import { ContentType, XmlElement, type Item } from 'yjs'
import { bindingOf, isListItem, isSharedStepByStep, sharedElementAt } from '../../document/shared-blocks.ts'

const MAX_STEP_MS = 3_000

/** Whether a change writes or deletes at the caret. Much of that in a row is one thing; a paste or a new format is one by itself. */
function isWriting(change: Transaction): boolean {
  return change.steps.every((step) => step instanceof ReplaceStep) && !change.getMeta('paste') && !isSharedStepByStep(change)
}

/**
 * Has an undo take back one thing, and put the caret back to where it was before that.
 * Left alone, the shared document begins a new step only after a pause of half a second, so that whoever types on without one would lose
 * all of it at once. And it looks for the caret only when a new block has got its name, which is too late.
 */
export class UndoSteps {
  #block?: XmlElement
  #begunAt = 0
  #wasWriting = false

  /** Makes a change of the user, as a step of its own or as more of the latest one. */
  take(editor: Editor, change: Transaction, make: () => void): void {
    const { undoManager } = yUndoPluginKey.getState(editor.state)!
    const binding = bindingOf(editor.state)!
    const caret = getRelativeSelection(binding, editor.state)
    const blockAtCaret = () => sharedElementAt(editor.state, editor.state.selection.$head)
    const block = blockAtCaret()
    const latest = undoManager.undoStack.at(-1)
    const goesOn =
      this.#wasWriting &&
      isWriting(change) &&
      editor.state.selection.empty &&
      block === this.#block &&
      Date.now() - this.#begunAt <= MAX_STEP_MS
    if (!goesOn) undoManager.stopCapturing()
    make()

    const step = undoManager.undoStack.at(-1)
    if (step && step !== latest) {
      step.meta.set(binding, caret)
      this.#begunAt = Date.now()
    }
    // An empty note has no block yet.
    this.#block = block ?? blockAtCaret()
    this.#wasWriting = isWriting(change)
  }
}

/** Whether a list item would be left without its first line, with a list in it. No editor can show that, and so it would delete the item. */
function holdsItemOpen({ content }: Item): boolean {
  const line = content instanceof ContentType && content.type
  const item = line instanceof XmlElement && line.parent
  if (!(item instanceof XmlElement) || !isListItem(item.nodeName) || item.get(0) !== line) return false
  const next = item.get(1)
  return next instanceof XmlElement && next.nodeName !== 'paragraph'
}

/** Has the undo of a new list item leave its line there, empty, while it holds what a colleague has put below it. */
export const keepItemsOpen = () =>
  new Plugin({
    view({ state }) {
      const { undoManager } = yUndoPluginKey.getState(state)!
      const { deleteFilter } = undoManager
      undoManager.deleteFilter = (item) => deleteFilter(item) && !holdsItemOpen(item)
      return { destroy: () => void (undoManager.deleteFilter = deleteFilter) }
    }
  })
