import type { Editor } from '@tiptap/core'

/** A sum begins with its currency, and an aside with a bracket. "Dead" is the accent of the next letter. */
const FIRST_KEY = /^([\p{L}\p{N}\p{Sc}\p{Ps}]|Dead)$/u
/** "\uFFFC" stands for an emoji or a source. */
const ENDS_WORD = /[\p{L}\p{N}\p{Pe}\p{Pf}.,;:!?%\uFFFC]$/u

const ENDS_NUMBER = /\p{N}:?$/u

/** The notes whose writer has turned to something else since their last word: on the page, or only in another window. */
const left = new WeakMap<Editor, 'page' | 'window'>()

export function hasLeftWord(editor: Editor): boolean {
  return left.has(editor)
}

export function leaveWord(editor: Editor, to: 'page' | 'window' = 'page'): void {
  if (left.get(editor) !== 'page') left.set(editor, to)
}

/** The next key follows the last one: its writer has put the caret there. */
export function goOnWithWord(editor: Editor): void {
  left.delete(editor)
}

/** Puts a blank before a word that would stick to the last one. */
export function standApart(editor: Editor, next: string): void {
  const { selection, storedMarks, schema, tr } = editor.state
  const { parent, parentOffset } = selection.$from
  const before = parent.textBetween(0, parentOffset, '', '\uFFFC')
  const after = parent.textBetween(parentOffset, parent.content.size, '', '\uFFFC')
  // Whoever copies a long number from another window looks there in the middle of it.
  if (left.get(editor) === 'window' && ENDS_NUMBER.test(before) && /^\p{N}/u.test(next)) return
  if (!selection.empty || !FIRST_KEY.test(next) || !ENDS_WORD.test(before) || /^[\p{L}\p{N}]/u.test(after)) return
  // Who has just pressed Ctrl+B wants the word bold, not the blank.
  editor.view.dispatch(tr.insert(selection.from, schema.text(' ', selection.$from.marks())).setStoredMarks(storedMarks))
}
