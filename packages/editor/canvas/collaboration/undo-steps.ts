import type { Editor } from '@tiptap/core'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { ReplaceStep } from '@tiptap/pm/transform'
import type { EditorView } from '@tiptap/pm/view'
import { getRelativeSelection, undo, yUndoPluginKey, type ProsemirrorBinding } from '@tiptap/y-tiptap'
import {
  ContentString,
  ContentType,
  createID,
  getItemCleanStart,
  isDeleted,
  Item,
  iterateDeletedStructs,
  XmlElement,
  type Doc,
  type Transaction as SharedChange,
  type UndoManager
} from 'yjs'
import { bindingOf, isListItem, isSharedStepByStep, sharedElementAt } from '../../document/shared-blocks.ts'

const MAX_STEP_MS = 3_000

type UndoStep = UndoManager['undoStack'][number]

/** What can be undone and redone in each document, and the binding by which its steps know their caret. */
const histories = new WeakMap<Doc, Pick<UndoManager, 'undoStack' | 'redoStack'> & { binding: ProsemirrorBinding }>()

/** Gives a new editor the steps of the one that showed its document before. */
function takeOverHistory(undoManager: UndoManager, binding: ProsemirrorBinding): void {
  const { undoStack, redoStack, binding: former } = histories.get(undoManager.doc) ?? {}
  if (!undoStack || !redoStack) return
  // A second editor on the document would write its steps into the same lists.
  histories.delete(undoManager.doc)
  for (const { meta } of [...undoStack, ...redoStack]) {
    const caret = meta.get(former)
    meta.delete(former)
    meta.set(binding, caret)
  }
  Object.assign(undoManager, { undoStack, redoStack })
}

/**
 * Whether a change writes or deletes at the caret. Much of that in a row is one thing. A paste or a new format is one by itself, and so is
 * what typed signs have made of the beginning of a line.
 */
function isWriting(change: Transaction): boolean {
  if (change.getMeta('inputRule') && change.selection.$head.parentOffset === 0) return false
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

/** Whether some text that this step had deleted stays away, since somebody else has remade the block that it was in. */
function lacksText({ deletions, insertions }: UndoStep, undo: SharedChange): boolean {
  let isLacking = false
  iterateDeletedStructs(undo, deletions, (struct) => {
    const isText = struct instanceof Item && struct.content instanceof ContentString
    isLacking ||= isText && !struct.redone && !isDeleted(insertions, struct.id)
  })
  return isLacking
}

/**
 * Has an undo take back all of a text that an earlier undo had brought back, although a part of it has changed since. The shared document
 * would look for its copy as a whole, and leave the changed part there for good.
 */
function splitLikeItsCopy({ insertions }: UndoStep, undo: SharedChange): void {
  iterateDeletedStructs(undo, insertions, (struct) => {
    if (!(struct instanceof Item)) return
    let { length, redone } = struct
    while (redone) {
      const copy = getItemCleanStart(undo, redone)
      length = Math.min(length, copy.length)
      redone = copy.redone
    }
    if (length < struct.length) getItemCleanStart(undo, createID(struct.id.client, struct.id.clock + length))
  })
}

/**
 * Keeps the browser's own undo out of the note, which knows nothing of the editor's and takes letters out of the middle of words. It runs
 * when Ctrl+Z is pressed elsewhere in the page, which means no note, and from the browser's menu, which means this one.
 */
function replaceBrowserUndo(view: EditorView, event: InputEvent): void {
  if (!event.inputType.startsWith('history')) return
  event.preventDefault()
  if (event.inputType === 'historyUndo' && view.hasFocus()) undo(view.state)
}

/**
 * Has an undo leave what is needed in the note:
 * - the line of a new list item, empty, while the item holds what a colleague has put below it;
 * - text, as long as the step's earlier text cannot come back. An Enter, for one, has moved a text to the next line.
 */
export const undoWithCare = () =>
  new Plugin({
    props: { handleDOMEvents: { beforeinput: replaceBrowserUndo } },
    view({ state }) {
      const { undoManager } = yUndoPluginKey.getState(state)!
      const binding = bindingOf(state)!
      takeOverHistory(undoManager, binding)
      const { deleteFilter, doc } = undoManager
      const currentStack = () => (undoManager.undoing ? undoManager.undoStack : undoManager.redoStack)
      let steps: UndoStep[] = []
      function prepare(change: SharedChange): void {
        if (change.origin !== undoManager) return
        steps = [...currentStack()]
        for (const step of steps) splitLikeItsCopy(step, change)
      }
      doc.on('beforeTransaction', prepare)

      const lacking = new WeakMap<UndoStep, boolean>()
      function keepsText({ content }: Item): boolean {
        if (!(content instanceof ContentString)) return false
        // The step being undone is the latest one that is gone from its stack.
        const step = steps[currentStack().length]!
        if (!lacking.has(step)) lacking.set(step, lacksText(step, doc._transaction!))
        return lacking.get(step)!
      }

      undoManager.deleteFilter = (item) => deleteFilter(item) && !holdsItemOpen(item) && !keepsText(item)
      return {
        destroy() {
          const { undoStack, redoStack } = undoManager
          histories.set(doc, { undoStack, redoStack, binding })
          undoManager.deleteFilter = deleteFilter
          doc.off('beforeTransaction', prepare)
        }
      }
    }
  })
