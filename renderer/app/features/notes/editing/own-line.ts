import type { Editor } from '@tiptap/core'
import { isWritingKey } from '#packages/ui/index.ts'

const MOVES_CARET = /^(Arrow|Page|Home|End|Backspace|Delete)/

/** The notes in which the user has chosen where to write. Elsewhere the caret stands wherever a colleague's words have pushed it. */
const chosen = new WeakSet<Editor>()

export function hasOwnLine(editor: Editor): boolean {
  return chosen.has(editor)
}

/** Tells that the caret stands where the user has put it. */
export function keepLine(editor: Editor): void {
  chosen.add(editor)
}

/**
 * Leads to an empty line at the end. In the last line of somebody else, the next words would go on with that sentence. Answers whether it
 * has made that line, which is then all that a first Enter asks for.
 */
export function beginLine(editor: Editor): boolean {
  const { doc } = editor.state
  const isTaken = doc.lastChild?.type.name !== 'paragraph' || doc.lastChild.content.size > 0
  const isMade = isTaken && editor.isEditable && editor.commands.insertContentAt(doc.content.size, { type: 'paragraph' })
  editor.commands.setTextSelection(editor.state.doc.content.size)
  return isMade
}

/** Gives whoever writes without having chosen a place a line of their own, until the returned function is called. */
export function watchForOwnLine(editor: Editor): () => void {
  const { dom } = editor.view
  const choose = () => keepLine(editor)
  const write = () => {
    const { selection } = editor.state
    // Whoever has selected words replaces them. A picture at the top of a note is selected by itself.
    const replacesWords = !selection.empty && !('node' in selection)
    const isMade = !hasOwnLine(editor) && !replacesWords && beginLine(editor)
    choose()
    return isMade
  }
  const onKey = (event: KeyboardEvent) => {
    if (isWritingKey(event)) {
      if (write() && event.key === 'Enter') event.preventDefault()
    } else if (MOVES_CARET.test(event.key)) choose()
  }
  // Before the editor itself hears of them.
  dom.addEventListener('pointerdown', choose, true)
  dom.addEventListener('keydown', onKey, true)
  dom.addEventListener('paste', write, true)
  return () => {
    dom.removeEventListener('pointerdown', choose, true)
    dom.removeEventListener('keydown', onKey, true)
    dom.removeEventListener('paste', write, true)
  }
}
