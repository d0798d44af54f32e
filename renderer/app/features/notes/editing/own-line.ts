import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { isWritingKey } from '#packages/ui/index.ts'

/** What these do to a page that is read: it scrolls, is left, or nothing happens. In a text they write, or take away. */
const PAGE_KEYS = new Set([' ', 'Enter', 'Backspace', 'Delete', 'Escape', 'Tab', 'PageUp', 'PageDown'])
const MOVES_CARET = /^(Arrow|Page|Home|End|Backspace|Delete)/
/** Whoever presses a source's number reads what was said. */
const SOURCE = '.citation-ref-node'

/**
 * Who writes in a note. In most the keyboard has only come there by itself. "caret": the user has put it there, and all keys are theirs.
 * "line": they have also chosen where the next words stand; elsewhere the caret is wherever a colleague's words have pushed it.
 */
const writers = new WeakMap<Editor, 'caret' | 'line'>()

export function hasOwnLine(editor: Editor): boolean {
  return writers.get(editor) === 'line'
}

/** Tells that the caret stands where the user has put it. */
export function keepLine(editor: Editor): void {
  writers.set(editor, 'line')
}

/** Tells that the user has come to the note to write, though not where. */
export function admitWriter(editor: Editor): void {
  if (!writers.has(editor)) writers.set(editor, 'caret')
}

/** Tells that the line where the caret stands is not the user's any more. */
export function leaveLine(editor: Editor): void {
  if (hasOwnLine(editor)) writers.set(editor, 'caret')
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

/** The key that is being pressed goes into the note, with a line of its own if its writer has none there yet. */
export function writeOn(editor: Editor): void {
  if (!hasOwnLine(editor)) beginLine(editor)
  keepLine(editor)
  editor.view.focus()
}

/** Whether a key begins to write where nobody does yet. Space, Escape and all that moves about stay the page's, which may have a text to read. */
export function writesFirstLetter(event: KeyboardEvent): boolean {
  return isWritingKey(event) && !PAGE_KEYS.has(event.key)
}

/**
 * Keeps a note from keys that are meant for the page, and gives whoever writes without having chosen a place a line of their own, until the
 * returned function is called.
 */
export function watchWriter(editor: Editor): () => void {
  const { dom } = editor.view
  const watching = new AbortController()
  // Before the editor itself hears of them.
  const options = { capture: true, signal: watching.signal }
  // Whoever has selected words replaces them, or takes them away. A picture at the top of a note is selected by itself.
  const hasSelectedWords = () => !editor.state.selection.empty && !('node' in editor.state.selection)
  const write = () => {
    const isMade = !hasOwnLine(editor) && !hasSelectedWords() && beginLine(editor)
    keepLine(editor)
    return isMade
  }
  const onPress = ({ target }: Event) => {
    if (!(target instanceof Element && target.closest(SOURCE))) keepLine(editor)
  }
  const onKey = (event: KeyboardEvent) => {
    const deletesWords = ['Backspace', 'Delete'].includes(event.key) && hasSelectedWords()
    if (PAGE_KEYS.has(event.key) && !writers.has(editor) && !deletesWords) return leaveToPage(editor, event)
    if (isWritingKey(event)) {
      if (write() && event.key === 'Enter') event.preventDefault()
    } else if (MOVES_CARET.test(event.key)) keepLine(editor)
  }
  // Whoever walks the page by keys has come there themselves.
  const onKeyUp = ({ key }: KeyboardEvent) => {
    if (key === 'Tab') admitWriter(editor)
  }
  dom.addEventListener('pointerdown', onPress, options)
  dom.addEventListener('keydown', onKey, options)
  dom.addEventListener('keyup', onKeyUp, options)
  dom.addEventListener('paste', write, options)
  dom.addEventListener('drop', () => admitWriter(editor), options)
  return () => watching.abort()
}

/** The page gets a key, and the keyboard until that is let go. A letter that is pressed before still goes on in the note. */
function leaveToPage(editor: Editor, event: KeyboardEvent): void {
  if (event.defaultPrevented) return
  if (editor.isEmpty) {
    // There is nothing to read. Escape then lets Tab out, as in any text.
    if (['Escape', 'Tab'].includes(event.key)) return
    event.preventDefault()
    return event.stopImmediatePropagation()
  }
  event.stopImmediatePropagation()
  const reader = editor.view.dom.parentElement!
  const reading = new AbortController()
  const { signal } = reading
  reader.tabIndex = -1
  reader.focus({ preventScroll: true })
  reader.addEventListener('keydown', (next) => next.target === reader && writesFirstLetter(next) && writeOn(editor), { signal })
  reader.addEventListener('keyup', () => editor.view.focus(), { signal })
  reader.addEventListener(
    'blur',
    () => {
      // Whoever turns to another window comes back to the same place.
      if (document.activeElement === reader) return
      reading.abort()
      reader.removeAttribute('tabindex')
    },
    { signal }
  )
  // What it does by itself, such as scrolling, it does where the keyboard is by now.
  if (!reader.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
}
