import type { Editor } from '@tiptap/core'
import { unseenField } from '#packages/ui/index.ts'
import { dropRestOfDoubleClick } from './double-click.ts'
import { beginLine, hasOwnLine, keepLine, watchForOwnLine } from './own-line.ts'

/** The look of a note's own text. */
const WORDS_AHEAD =
  'block field-sizing-content w-full resize-none bg-transparent text-[0.9375rem] leading-[1.6] outline-none placeholder-shown:sr-only'

/** The notes that can be written in now, each by the id of its draft or its meeting. */
const notesAtHand = new Map<string, Editor>()

/** Take the keys until the notes that they are for are there. */
const fieldsAhead = new Map<string, HTMLTextAreaElement>()

/** Where those notes will be. What is typed for them is seen there. */
const placesAhead = new Map<string, HTMLElement>()

/** Lead to the notes on the pages that are open, which may show something else of the meeting. */
const waysToNotes = new Map<string, () => void>()

/**
 * Gives the keyboard to the note of a draft or a meeting, which may still be on its way. What is typed until it comes is put into it,
 * so that whoever starts a recording can write from that moment on.
 */
export function typeInto(noteOf: string): void {
  dropRestOfDoubleClick()
  if (!notesAtHand.has(noteOf) && !fieldsAhead.has(noteOf)) fieldsAhead.set(noteOf, unseenField('Note'))
  placeField(noteOf)
  returnToNote(noteOf)
  if (!notesAtHand.has(noteOf)) waysToNotes.get(noteOf)?.()
}

/** Tells how an open page comes to show the note, until the returned function is called. */
export function offerWayToNote(noteOf: string, show: () => void): () => void {
  waysToNotes.set(noteOf, show)
  if (fieldsAhead.has(noteOf)) show()
  return () => {
    if (waysToNotes.get(noteOf) === show) waysToNotes.delete(noteOf)
  }
}

/** Tells where on the page a note will be, until the returned function is called. */
export function offerPlace(noteOf: string, place: HTMLElement): () => void {
  placesAhead.set(noteOf, place)
  placeField(noteOf)
  return () => {
    if (placesAhead.get(noteOf) !== place) return
    placesAhead.delete(noteOf)
    placeField(noteOf)
  }
}

/** Puts the caret back into a note that is on the screen, or on its way there. */
export function returnToNote(noteOf: string): void {
  const editor = notesAtHand.get(noteOf)
  if (editor) focusNote(editor)
  else fieldsAhead.get(noteOf)?.focus({ preventScroll: true })
}

/** Puts the caret back into the note on the screen, or into the words that stand in its place, and tells whether there are any. */
export function returnToOpenNote(): boolean {
  const [editor] = [...notesAtHand.values()].slice(-1)
  if (!editor) return returnToWordsAhead()
  if (!editor.isEditable) return false
  if (!editor.view.hasFocus()) focusNote(editor)
  return editor.view.hasFocus()
}

/** Tells that a note can be written in, until the returned function is called. */
export function offerNote(noteOf: string, editor: Editor): () => void {
  notesAtHand.set(noteOf, editor)
  const stopWatching = watchForOwnLine(editor)
  const field = fieldsAhead.get(noteOf)
  if (field) handOver(field, editor)
  fieldsAhead.delete(noteOf)
  return () => {
    stopWatching()
    if (notesAtHand.get(noteOf) === editor) notesAtHand.delete(noteOf)
  }
}

/** Whether words wait for a note that has not come yet. */
export function isTypedAhead(noteOf: string): boolean {
  return Boolean(fieldsAhead.get(noteOf)?.value)
}

/** The note will never come: its meeting is deleted. */
export function dropTypedAhead(noteOf: string): void {
  fieldsAhead.get(noteOf)?.remove()
  fieldsAhead.delete(noteOf)
}

/** The next user's notes get none of it. */
export function forgetWhatIsTypedAhead(): void {
  for (const noteOf of fieldsAhead.keys()) dropTypedAhead(noteOf)
}

/** Shows the words for a note on its page, while that is open. Until there are any the field stays unseen. */
function placeField(noteOf: string): void {
  const field = fieldsAhead.get(noteOf)
  const place = placesAhead.get(noteOf)
  const parent = place ?? document.body
  if (!field || field.parentElement === parent) return
  field.className = place ? WORDS_AHEAD : 'sr-only'
  field.placeholder = ' '
  // Unlike `append`, it keeps the keyboard there, and with it a word that an input method has half composed.
  parent.moveBefore(field, null)
}

function returnToWordsAhead(): boolean {
  const [field] = [...placesAhead.keys()].flatMap((noteOf) => fieldsAhead.get(noteOf) ?? [])
  field?.focus({ preventScroll: true })
  return field !== undefined
}

/** Whoever has turned to something else meanwhile stays there. */
function handOver(field: HTMLTextAreaElement, editor: Editor): void {
  const isTyping = document.activeElement === field
  field.remove()
  if (isTyping) focusNote(editor)
  if (field.value === '') return
  // The note may have been prepared.
  const hasNewLine = beginLine(editor)
  const [before, after] = [field.value.slice(0, field.selectionEnd), field.value.slice(field.selectionEnd)]
  typeText(editor, hasNewLine ? before.replace(/^\n/, '') : before)
  const caret = editor.state.selection.head
  typeText(editor, after)
  // Its writer may have gone back to mend a word.
  if (after) editor.commands.setTextSelection(caret)
  keepLine(editor)
}

function focusNote(editor: Editor): void {
  // The first words get a line of their own. Until then nothing is changed: the user may only be reading.
  if (!hasOwnLine(editor)) editor.commands.setTextSelection(editor.state.doc.content.size)
  // The editor's own command waits for the next frame, and a key typed until then would be lost.
  editor.view.focus()
}

/** As if typed by hand: "- " begins a list. */
function typeText(editor: Editor, text: string): void {
  const { view } = editor
  for (const character of text) {
    if (character === '\n') {
      editor.commands.enter()
      continue
    }
    const { from, to } = view.state.selection
    const insertion = () => view.state.tr.insertText(character, from, to)
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, character, insertion))) view.dispatch(insertion())
  }
}
