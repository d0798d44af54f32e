import { Collaboration } from '@tiptap/extension-collaboration'
import { initProseMirrorDoc } from '@tiptap/y-tiptap'
import type { Doc } from 'yjs'
import { NOTE_FRAGMENT } from '../../schema/shared-note.ts'
import { followRemadeBlocks } from './follow-remade-blocks.ts'
import { keepBlockIds } from './keep-block-ids.ts'
import { readCaretFirst } from './read-caret-first.ts'
import { steadyCaret } from './steady-caret.ts'
import { undoSteps } from './undo-steps.ts'
import { writeCopies } from './write-copies.ts'

/**
 * Binds one editor to the note of a shared document, and gives it the note from the start.
 * Left alone, the binding builds the whole note anew whenever a menu adds its plugin. The view then holds other node objects than the
 * state, and compares all of them in depth at every key.
 */
export function noteBinding(ydoc: Doc) {
  const mapping: ReturnType<typeof initProseMirrorDoc>['mapping'] = new Map()

  return Collaboration.extend({
    onBeforeCreate(event) {
      this.parent?.(event)
      const initial = initProseMirrorDoc(ydoc.getXmlFragment(NOTE_FRAGMENT), this.editor.schema)
      for (const [shared, node] of initial.mapping) mapping.set(shared, node)
      if (initial.doc.childCount > 0) Object.assign(this.editor.options, { content: initial.doc })
    },
    addProseMirrorPlugins() {
      return [...(this.parent?.() ?? []), steadyCaret(), writeCopies(), followRemadeBlocks(ydoc)]
    }
  })
    .extend({ addExtensions: () => [readCaretFirst(ydoc), keepBlockIds, undoSteps] })
    .configure({ document: ydoc, field: NOTE_FRAGMENT, ySyncOptions: { mapping } })
}
