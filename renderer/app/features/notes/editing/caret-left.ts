import type { Editor } from '@tiptap/core'
import { lastingIdAt } from '#packages/editor/index.ts'
import { hasOwnLine, keepLine } from './own-line.ts'

/** Where the caret stood in the notes that were left, by its block: colleagues may write above it meanwhile. */
const caretsLeft = new Map<string, { blockId: unknown; offset: number }>()

/** Remembers where the user was writing in a note that is being left. */
export function keepCaret(noteOf: string, editor: Editor): void {
  if (!hasOwnLine(editor)) return
  const { $head } = editor.state.selection
  caretsLeft.set(noteOf, { blockId: lastingIdAt(editor.state, $head.start() - 1), offset: $head.parentOffset })
}

export function goWhereItWasLeft(noteOf: string, editor: Editor): void {
  const left = caretsLeft.get(noteOf)
  if (!left?.blockId) return
  editor.state.doc.descendants((block, position) => {
    if (!block.isTextblock || lastingIdAt(editor.state, position) !== left.blockId) return
    editor.commands.setTextSelection(position + 1 + Math.min(left.offset, block.content.size))
    keepLine(editor)
  })
}
