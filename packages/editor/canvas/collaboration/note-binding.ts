import { Collaboration } from '@tiptap/extension-collaboration'
import { initProseMirrorDoc, yCursorPluginKey, ySyncPluginKey } from '@tiptap/y-tiptap'
import type { Doc } from 'yjs'
import { bindingOf, isSharedStepByStep } from '../../document/shared-blocks.ts'
import { NOTE_FRAGMENT } from '../../schema/shared-note.ts'
import { followRemadeBlocks } from './follow-remade-blocks.ts'
import { keepBlockIds } from './keep-block-ids.ts'
import { readCaret, steadyCaret } from './steady-caret.ts'
import { UndoSteps, undoWithCare } from './undo-steps.ts'
import { writeCopies, writeStepByStep } from './write-copies.ts'

/**
 * Binds one editor to the note of a shared document, where several people write at once.
 *
 * A change of the user goes this way:
 * 1. `keepBlockIds`: a block that becomes another kind keeps its id, by which the others find it again.
 * 2. `UndoSteps`: it begins a step of undo or goes on with one. This notes the caret, so it comes before anything moves.
 * 3. `writeStepByStep`: a move is written before the editor takes it, since the binding sees only the result, and guesses.
 * 4. `writeCopies`: all else is written by the binding. In the same change, the others are told which blocks are copies.
 *
 * A change from afar, this way:
 * 1. `steadyCaret` has the editor look where the caret is, and keeps it with its words.
 * 2. `followRemadeBlocks`: when the caret's block was remade elsewhere, caret and unsent words go there. It needs the caret of 1.
 */
export function noteBinding(ydoc: Doc) {
  const mapping: ReturnType<typeof initProseMirrorDoc>['mapping'] = new Map()
  const undoSteps = new UndoSteps()

  return Collaboration.extend({
    // Left alone, the binding builds the whole note anew whenever a menu adds its plugin. The view then holds other node objects than
    // the state, and compares all of them in depth at every key. So the editor gets the note from the start.
    onBeforeCreate(event) {
      this.parent?.(event)
      const initial = initProseMirrorDoc(ydoc.getXmlFragment(NOTE_FRAGMENT), this.editor.schema)
      for (const [shared, node] of initial.mapping) mapping.set(shared, node)
      if (initial.doc.childCount > 0) Object.assign(this.editor.options, { content: initial.doc })
    },

    dispatchTransaction({ transaction, next }) {
      const { editor } = this
      const carets: unknown = transaction.getMeta(yCursorPluginKey)
      if (carets) {
        readCaret(editor.view)
        return next(editor.state.tr.setMeta(yCursorPluginKey, carets))
      }
      if (!transaction.docChanged || transaction.getMeta(ySyncPluginKey)) return next(transaction)

      keepBlockIds(editor.state, transaction)
      undoSteps.take(editor, transaction, () => {
        if (isSharedStepByStep(transaction)) writeStepByStep(bindingOf(editor.state)!, transaction)
        next(transaction)
      })
    },

    addProseMirrorPlugins() {
      // Undoing a new block leaves it there with what somebody else has written in it since. Of a table, that would leave loose cells.
      const blocks = Object.values(this.editor.schema.nodes).filter(({ spec }) => !spec.tableRole)
      this.options.yUndoOptions = { protectedNodes: new Set(blocks.map(({ name }) => name)) }
      return [...(this.parent?.() ?? []), undoWithCare(), steadyCaret(ydoc), writeCopies(), followRemadeBlocks(ydoc)]
    }
  }).configure({ document: ydoc, field: NOTE_FRAGMENT, ySyncOptions: { mapping } })
}
