import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { focusToRead, isWritingKey } from '#packages/ui/index.ts'

const MOVES_CARET = /^(Arrow|Page|Home|End|Backspace|Delete)/
/** Whoever presses a source's number reads what was said. */
const SOURCE = '.citation-ref-node'

/** The notes in which the user has chosen where to write. Elsewhere the caret stands wherever a colleague's words have pushed it. */
const chosen = new WeakSet<Editor>()

export function hasOwnLine(editor: Editor): boolean {
  return chosen.has(editor)
}

/** Tells that the caret stands where the user has put it. */
export function keepLine(editor: Editor): void {
  chosen.add(editor)
}

/** Tells that the line where the caret stands is not the user's any more. */
export function leaveLine(editor: Editor): void {
  chosen.delete(editor)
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

/** The key that is being pressed goes into the note, with a line of its own if its writer has none there yet. */
export function writeOn(editor: Editor): void {
  if (!hasOwnLine(editor)) beginLine(editor)
  keepLine(editor)
  editor.view.focus()
}

/** Whether a key begins to write where nobody does yet. Space, Escape and all that moves about stay the page's, which may have a text to read. */
export function writesFirstLetter(event: KeyboardEvent): boolean {
  return isWritingKey(event) && ![' ', 'Enter'].includes(event.key)
}

/** Gives the keyboard to the page around a note that is only read, which scrolls by it. A letter or a paste begins a line in the note. */
export function readOn(editor: Editor): void {
  const page = editor.view.dom.parentElement!
  focusToRead(page)
  page.onkeydown = (event) => {
    if (document.activeElement !== page || !editor.isEditable) return
    if (writesFirstLetter(event)) writeOn(editor)
    // What is selected is the text's.
    else if ((event.ctrlKey || event.metaKey) && event.key === 'a') editor.view.focus()
  }
}

/** Gives whoever writes without having chosen a place a line of their own, until the returned function is called. */
export function watchWriter(editor: Editor): () => void {
  const { dom } = editor.view
  const watching = new AbortController()
  // Before the editor itself hears of them.
  const options = { capture: true, signal: watching.signal }
  const write = () => {
    const { selection } = editor.state
    // Whoever has selected words replaces them. A picture at the top of a note is selected by itself.
    const replacesWords = !selection.empty && !('node' in selection)
    const isMade = !hasOwnLine(editor) && !replacesWords && beginLine(editor)
    keepLine(editor)
    return isMade
  }
  const onKey = (event: KeyboardEvent) => {
    if (isWritingKey(event)) {
      if (write() && event.key === 'Enter') event.preventDefault()
    } else if (MOVES_CARET.test(event.key)) keepLine(editor)
  }
  const onPress = (event: Event) => {
    const isRead = !hasOwnLine(editor) && event.target instanceof Element && event.target.closest(SOURCE)
    if (!isRead) return keepLine(editor)
    event.preventDefault()
    readOn(editor)
  }
  const pasteAsReader = (event: ClipboardEvent) => {
    if (document.activeElement !== dom.parentElement || !editor.isEditable) return
    event.preventDefault()
    editor.view.focus()
    dom.dispatchEvent(new ClipboardEvent('paste', event))
  }
  dom.addEventListener('mousedown', onPress, options)
  dom.addEventListener('keydown', onKey, options)
  dom.addEventListener('paste', write, options)
  // While the text is only read, a paste goes wherever the last press has put the selection.
  addEventListener('paste', pasteAsReader, options)
  return () => watching.abort()
}
