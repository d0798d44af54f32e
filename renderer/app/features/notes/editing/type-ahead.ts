import type { Editor } from '@tiptap/core'
import { isTextField, isWritingKey, unseenField } from '#packages/ui/index.ts'
import { dropRestOfDoubleClick } from './double-click.ts'
import { beginLine, hasOwnLine, keepLine, watchForOwnLine } from './own-line.ts'

/** The look of a note's own text. */
const WORDS_AHEAD =
  'block field-sizing-content w-full resize-none bg-transparent text-[0.9375rem] leading-[1.6] outline-none placeholder-shown:sr-only'

/** Whoever types so soon after a note has come began to before they saw that it has words. */
const OPENING_MS = 2000

/** The notes that can be written in now, each by the id of its draft or its meeting. */
const notesAtHand = new Map<string, Editor>()

/** Take the keys until the notes that they are for are there. */
const fieldsAhead = new Map<string, HTMLTextAreaElement>()

/** Where those notes will be. What is typed for them is seen there. */
const placesAhead = new Map<string, HTMLElement>()

/** Lead to the notes on the pages that are open, which may show something else of the meeting. */
const waysToNotes = new Map<string, () => void>()

/** What is typed for a note, and the id that its first line gets there: by that it is known whether the note has the words. */
export interface WordsAhead {
  id: string
  text: string
}

/** Hear of the words for a note after each key, and of none when the note has them. */
const keepers = new Map<string, (words: WordsAhead | undefined) => void>()

/** Ends the way back to the note from which the page has turned to something else. */
let leaving = new AbortController()

/** The note that was just opened, and since when it is there. */
let opened: { noteOf: string; cameAt?: number } | undefined

/**
 * The page changes to one that shows these notes, or none. What was typed for others waits out of the document, where no search that closes
 * can give it the keyboard back.
 */
export function turnToNotes(...notesOf: unknown[]): void {
  leaving.abort()
  if (!notesOf.includes(opened?.noteOf)) dropOpened()
  for (const [noteOf, field] of fieldsAhead) {
    if (notesOf.includes(noteOf)) placeField(noteOf)
    else field.remove()
  }
}

/** Whoever opens a note may type at once. Who hasn't begun when it is seen reads its words, or whatever else the page shows. */
export function typeIntoOpened(noteOf: string): void {
  // Its address can change while it opens.
  if (opened?.noteOf === noteOf) return
  dropOpened()
  if (notesAtHand.has(noteOf)) return
  opened = { noteOf }
  addEventListener('keydown', takeFirstLetter, true)
}

/** The note that was opened has its meeting now, by whose id it is known from here on. */
export function nameOpened(earlier: string, noteOf: string): void {
  if (opened?.noteOf === earlier) opened.noteOf = noteOf
  const field = fieldsAhead.get(earlier)
  if (!field) return
  fieldsAhead.delete(earlier)
  const known = fieldsAhead.get(noteOf)
  if (known) {
    field.id = known.id
    field.setRangeText(`${known.value}\n`, 0, 0, 'preserve')
    known.remove()
  }
  assignField(noteOf, field)
}

/**
 * Gives the keyboard to the note of a draft or a meeting, which may still be on its way. What is typed until it comes is put into it,
 * so that whoever starts a recording can write from that moment on.
 */
export function typeInto(noteOf: string): void {
  dropRestOfDoubleClick()
  if (!notesAtHand.has(noteOf)) fieldFor(noteOf)
  returnToNote(noteOf)
  if (!notesAtHand.has(noteOf)) waysToNotes.get(noteOf)?.()
}

/**
 * The page turns from a note to something else of its meeting, where nobody can write yet. Whoever types on is led back to the note, unless
 * they have pressed or chosen something else before.
 */
export function goOnIn(noteOf: string): void {
  leaving.abort()
  leaving = new AbortController()
  const options = { capture: true, signal: leaving.signal }
  let before = ''
  const goOn = (event: KeyboardEvent) => {
    const { activeElement } = document
    const isPageRead = activeElement === document.body || Boolean(activeElement?.closest('main'))
    if (!isPageRead || isTextField(activeElement)) return leaving.abort()
    if (!writesFirstLetter(event)) {
      // It may only move the page, or stand before the next word.
      before = { ' ': ' ', Enter: '\n' }[event.key] ?? before
      return
    }
    leaving.abort()
    if (!isTypedAhead(noteOf) && !notesAtHand.has(noteOf)) {
      const field = fieldFor(noteOf)
      field.dataset.goesOn = ''
      field.setRangeText(before, 0, 0, 'end')
    }
    typeInto(noteOf)
  }
  addEventListener('keydown', goOn, options)
  addEventListener('pointerdown', () => leaving.abort(), options)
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
    if (fieldsAhead.get(noteOf)?.isConnected) placeField(noteOf)
  }
}

/**
 * Has the words for a note kept somewhere safe until it has them, or until the returned function is called. Those that an earlier run of
 * the app has kept stand before what was typed since.
 */
export function offerKeeper(noteOf: string, keep: (words: WordsAhead | undefined) => void, earlier?: WordsAhead): () => void {
  keepers.set(noteOf, keep)
  if (earlier) bringBack(noteOf, earlier)
  if (isTypedAhead(noteOf)) keepWords(noteOf)
  handOver(noteOf)
  return () => {
    if (keepers.get(noteOf) === keep) keepers.delete(noteOf)
  }
}

/** Whether a page puts what is typed for a note into it, or is about to. */
export function isOnPage(noteOf: string): boolean {
  return keepers.has(noteOf) || notesAtHand.has(noteOf) || opened?.noteOf === noteOf || Boolean(fieldsAhead.get(noteOf)?.isConnected)
}

/** Puts words that were kept for a note into it, and whatever else was typed for it, while no page shows it. */
export function putWordsInto(noteOf: string, editor: Editor, kept: WordsAhead): void {
  bringBack(noteOf, kept)
  handOver(noteOf, editor)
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
  if (opened?.noteOf === noteOf) {
    opened.cameAt ??= Date.now()
    if (editor.isEmpty && !isTextField(document.activeElement)) fieldFor(noteOf).focus({ preventScroll: true })
  }
  const stopWatching = watchForOwnLine(editor)
  handOver(noteOf)
  return () => {
    stopWatching()
    if (notesAtHand.get(noteOf) === editor) notesAtHand.delete(noteOf)
  }
}

/** Whether words wait for a note that has not come yet. */
export function isTypedAhead(noteOf: string): boolean {
  return Boolean(fieldsAhead.get(noteOf)?.value)
}

/** Whether they need a line of their own there: their writer does not go on with the last one. */
export function isNewLineAhead(noteOf: string): boolean {
  return isTypedAhead(noteOf) && !('goesOn' in fieldsAhead.get(noteOf)!.dataset)
}

/** The note will never come: its meeting is deleted. */
export function dropTypedAhead(noteOf: string): void {
  fieldsAhead.get(noteOf)?.remove()
  fieldsAhead.delete(noteOf)
}

/** The next user's notes get none of it. */
export function forgetWhatIsTypedAhead(): void {
  dropOpened()
  for (const noteOf of fieldsAhead.keys()) dropTypedAhead(noteOf)
}

function fieldFor(noteOf: string): HTMLTextAreaElement {
  const field = fieldsAhead.get(noteOf) ?? assignField(noteOf, keyField())
  placeField(noteOf)
  return field
}

function assignField(noteOf: string, field: HTMLTextAreaElement): HTMLTextAreaElement {
  field.addEventListener('input', () => keepWords(noteOf))
  fieldsAhead.set(noteOf, field)
  return field
}

/** Space, Escape and all that moves about stay the page's, which may have a text to read. */
function writesFirstLetter(event: KeyboardEvent): boolean {
  return isWritingKey(event) && ![' ', 'Enter'].includes(event.key)
}

function takeFirstLetter(event: KeyboardEvent): void {
  if (!opened || !writesFirstLetter(event) || isTextField(document.activeElement)) return
  if (!isOpening(opened)) return dropOpened()
  const { noteOf } = opened
  const editor = notesAtHand.get(noteOf)
  if (editor) {
    beginLine(editor)
    keepLine(editor)
    return focusNote(editor)
  }
  const field = fieldFor(noteOf)
  // The letter follows the keyboard to where earlier words wait, and gets a line of its own there.
  if (field.value) field.setRangeText('\n', field.value.length, field.value.length, 'end')
  field.focus({ preventScroll: true })
  field.addEventListener('input', () => waysToNotes.get(noteOf)?.(), { once: true })
}

function isOpening({ noteOf, cameAt = Infinity }: { noteOf: string; cameAt?: number }): boolean {
  const isElsewhere = waysToNotes.has(noteOf) && !placesAhead.has(noteOf) && !notesAtHand.has(noteOf)
  return !isElsewhere && Date.now() - cameAt <= OPENING_MS
}

function dropOpened(): void {
  removeEventListener('keydown', takeFirstLetter, true)
  opened = undefined
}

function keyField(): HTMLTextAreaElement {
  const field = unseenField('Note')
  field.id = crypto.randomUUID()
  return field
}

function keepWords(noteOf: string): void {
  const { id = '', value: text = '' } = fieldsAhead.get(noteOf) ?? {}
  keepers.get(noteOf)?.(text ? { id, text } : undefined)
}

function bringBack(noteOf: string, { id, text }: WordsAhead): void {
  const field = fieldFor(noteOf)
  // This page has not lost them.
  if (field.id === id) return
  // Whoever types there, or is about to, gets a line of their own.
  if (field.value || document.activeElement === field) return field.setRangeText(`${text}\n`, 0, 0, field.value ? 'preserve' : 'end')
  field.id = id
  field.defaultValue = text
  field.setRangeText(text, 0, field.value.length, 'end')
  if (!notesAtHand.has(noteOf)) waysToNotes.get(noteOf)?.()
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
  if (field.isConnected) parent.moveBefore(field, null)
  else parent.append(field)
}

function returnToWordsAhead(): boolean {
  const [field] = [...placesAhead.keys()].flatMap((noteOf) => fieldsAhead.get(noteOf) ?? [])
  field?.focus({ preventScroll: true })
  return field !== undefined
}

/** Puts the words for a note into it, if both are there. Whoever has turned to something else meanwhile stays there. */
function handOver(noteOf: string, editor = notesAtHand.get(noteOf)): void {
  const field = fieldsAhead.get(noteOf)
  if (!field || !editor) return
  const isTyping = document.activeElement === field
  field.remove()
  fieldsAhead.delete(noteOf)
  if (isTyping) focusNote(editor)
  if (field.value === '') {
    // The letter that leads back to a note can still be on its way when that is there.
    if ('goesOn' in field.dataset) goOnAtOnce(editor)
    return
  }
  // A crash may have come just after they were put there.
  if (!hasBlock(editor, field.id)) typeWords(editor, field)
  keepWords(noteOf)
}

function goOnAtOnce(editor: Editor): void {
  if (!hasOwnLine(editor)) beginLine(editor)
  keepLine(editor)
}

function typeWords(editor: Editor, { id, value, defaultValue, selectionEnd, dataset }: HTMLTextAreaElement): void {
  const goesOn = 'goesOn' in dataset && hasOwnLine(editor)
  // The note may have been prepared.
  const hasNewLine = !goesOn && beginLine(editor)
  if (!goesOn) editor.commands.updateAttributes('paragraph', { id })
  const [before, after] = [value.slice(0, selectionEnd), value.slice(selectionEnd)]
  typeText(editor, hasNewLine ? before.replace(/^\n/, '') : before)
  const caret = editor.state.selection.head
  typeText(editor, after)
  // Its writer may have gone back to mend a word.
  if (after) editor.commands.setTextSelection(caret)
  // What an earlier run of the app has kept is no sentence that its writer still goes on with.
  if (after || value !== defaultValue) keepLine(editor)
}

function hasBlock(editor: Editor, id: string): boolean {
  let isFound = false
  editor.state.doc.descendants((block) => void (isFound ||= block.attrs.id === id))
  return isFound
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
