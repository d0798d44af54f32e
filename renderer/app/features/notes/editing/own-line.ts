import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { focusToRead, isWritingKey } from '#packages/ui/index.ts'

const MOVES_CARET = /^(Arrow|Page|Home|End|Backspace|Delete)/
/** Whoever presses a source's number reads what was said. */
const SOURCE = '.citation-ref-node'
const BEGINS_WORD = /^([\p{L}\p{N}]|Dead$)/u
/** "\uFFFC" stands for an emoji or a source. */
const ENDS_WORD = /[\p{L}\p{N}\p{Pe}\p{Pf}.,;:!?%\uFFFC]$/u

/**
 * The notes in which the user has chosen where to write. Elsewhere the caret stands wherever a colleague's words have pushed it. "word": what
 * they write next goes on there. "line": they have turned to something else since, and their next word stands apart from the last.
 */
const writers = new WeakMap<Editor, 'line' | 'word'>()

export function hasOwnLine(editor: Editor): boolean {
  return writers.has(editor)
}

/** Tells that the caret stands where the user has put it, and whether they are about to go on with the word there. */
export function keepLine(editor: Editor, writes: 'line' | 'word' = editor.view.hasFocus() ? 'word' : 'line'): void {
  writers.set(editor, writes)
}

/** Whether the user is in the middle of writing there. */
export function isInWord(editor: Editor): boolean {
  return writers.get(editor) === 'word'
}

/** The user turns to something else, though the keyboard may stay. */
export function endWord(editor: Editor): void {
  if (isInWord(editor)) keepLine(editor, 'line')
}

/** Tells that the line where the caret stands is not the user's any more. */
export function leaveLine(editor: Editor): void {
  writers.delete(editor)
}

/** Whoever wrote at the end has done something else since, and begins a new line there. */
export function leaveLastLine(editor: Editor): void {
  const { doc, selection } = editor.state
  const { parent, depth } = selection.$to
  // Below a list or a table stands an empty line.
  const end = doc.content.size - (isEmptyLine(doc.lastChild) ? doc.lastChild!.nodeSize : 0)
  if (parent.content.size > 0 && selection.to + depth === end) leaveLine(editor)
}

/**
 * Leads to an empty line at the end. In the last line of somebody else, the next words would go on with that sentence. Answers whether it
 * has made that line, which is then all that a first Enter asks for.
 */
export function beginLine(editor: Editor): boolean {
  const { doc } = editor.state
  const isMade =
    !isEmptyLine(doc.lastChild) && editor.isEditable && editor.commands.insertContentAt(doc.content.size, { type: 'paragraph' })
  editor.commands.setTextSelection(editor.state.doc.content.size)
  return isMade
}

export function isEmptyLine(block: Node | null): boolean {
  return block?.type.name === 'paragraph' && block.content.size === 0
}

/** Puts a blank before a word that would otherwise stick to the last one. */
export function standApart(editor: Editor, next: string): void {
  const { selection, tr } = editor.state
  const { parent, parentOffset } = selection.$from
  const before = parent.textBetween(0, parentOffset, '', '\uFFFC')
  const after = parent.textBetween(parentOffset, parent.content.size, '', '\uFFFC')
  if (selection.empty && BEGINS_WORD.test(next) && ENDS_WORD.test(before) && !BEGINS_WORD.test(after)) editor.view.dispatch(tr.insertText(' '))
}

/** The key that is being pressed goes into the note, with a line of its own if its writer has none there yet. */
export function writeOn(editor: Editor): void {
  if (!hasOwnLine(editor)) beginLine(editor)
  editor.view.focus()
  keepLine(editor)
}

/** Whether a key begins to write where nobody does yet. Space, Escape and all that moves about stay the page's, which may have a text to read. */
export function writesFirstLetter(event: KeyboardEvent): boolean {
  return isWritingKey(event) && ![' ', 'Enter'].includes(event.key)
}

/** Gives the keyboard to the page around a note that is only read, which scrolls by it. A letter begins a line in the note. */
export function readOn(editor: Editor): void {
  focusToRead(editor.view.dom.parentElement!)
}

/** Gives whoever writes without having chosen a place a line of their own, until the returned function is called. */
export function watchWriter(editor: Editor): () => void {
  const { dom } = editor.view
  const page = dom.parentElement
  const watching = new AbortController()
  // Before the editor itself hears of them.
  const options = { capture: true, signal: watching.signal }
  const write = (next: string) => {
    const { selection } = editor.state
    // Whoever has selected words replaces them. A picture at the top of a note is selected by itself.
    const replacesWords = !selection.empty && !('node' in selection)
    const isMade = !hasOwnLine(editor) && !replacesWords && beginLine(editor)
    if (!isInWord(editor)) standApart(editor, next)
    keepLine(editor)
    return isMade
  }
  const isRead = ({ target }: Event) => !hasOwnLine(editor) && target instanceof Element && target.closest(SOURCE) !== null
  const onKey = (event: KeyboardEvent) => {
    if (isWritingKey(event)) {
      if (write(event.key) && event.key === 'Enter') event.preventDefault()
    } else if (MOVES_CARET.test(event.key)) keepLine(editor)
  }
  const onMouseDown = (event: MouseEvent) => {
    if (!isRead(event)) return
    event.preventDefault()
    readOn(editor)
  }
  const onPageKey = (event: KeyboardEvent) => {
    if (document.activeElement === page && editor.isEditable && writesFirstLetter(event)) writeOn(editor)
  }
  dom.addEventListener('pointerdown', (event) => !isRead(event) && keepLine(editor, 'word'), options)
  dom.addEventListener('mousedown', onMouseDown, options)
  dom.addEventListener('keydown', onKey, options)
  dom.addEventListener('paste', () => write(''), options)
  dom.addEventListener('blur', () => endWord(editor), options)
  page?.addEventListener('keydown', onPageKey, { signal: watching.signal })
  return () => watching.abort()
}
