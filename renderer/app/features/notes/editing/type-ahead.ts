import type { Editor } from '@tiptap/core'
import { isTextField } from '#packages/ui/index.ts'
import { AwaitedNote } from './awaited-note.ts'
import { dropRestOfDoubleClick } from './double-click.ts'
import { beginLine, watchWriter, writeOn, writesFirstLetter } from './own-line.ts'
import type { KeptWords } from './words-ahead.ts'

/** Whoever types so soon after a note has come began to before they saw that it has words. */
const OPENING_MS = 2000

/** Each by the id of its draft or its meeting. */
const notes = new Map<string, AwaitedNote>()

/** Ends the way back to the note from which the page has turned to something else. */
let leaving = new AbortController()

/** The note that was just opened, and since when it is there. */
let opened: { noteOf: string; cameAt?: number } | undefined

function noteFor(noteOf: string): AwaitedNote {
  const note = notes.get(noteOf) ?? new AwaitedNote()
  notes.set(noteOf, note)
  return note
}

/** The page changes to one that shows these notes, or none. What was typed for others waits out of the document. */
export function turnToNotes(...notesOf: unknown[]): void {
  leaving.abort()
  if (!notesOf.includes(opened?.noteOf)) dropOpened()
  for (const [noteOf, note] of notes) {
    if (notesOf.includes(noteOf)) note.turnTo()
    else note.turnAway()
  }
}

/** Whoever opens a note may type at once. Who hasn't begun when it is seen reads its words, or whatever else the page shows. */
export function typeIntoOpened(noteOf: string): void {
  // Its address can change while it opens.
  if (opened?.noteOf === noteOf) return
  dropOpened()
  if (notes.get(noteOf)?.editor) return
  opened = { noteOf }
  addEventListener('keydown', takeFirstLetter, true)
}

/** Whether this is the note that was opened last, and its page was not left. */
export function isOpened(noteOf: string): boolean {
  return opened?.noteOf === noteOf
}

/** The note that was opened has its meeting now, by whose id it is known from here on. */
export function nameOpened(earlier: string, noteOf: string): void {
  if (opened?.noteOf === earlier) opened.noteOf = noteOf
  noteFor(noteOf).takeFrom(noteFor(earlier))
}

/**
 * Gives the keyboard to the note of a draft or a meeting, which may still be on its way. What is typed until it comes is put into it,
 * so that whoever starts a recording can write from that moment on.
 */
export function typeInto(noteOf: string): void {
  dropRestOfDoubleClick()
  const note = noteFor(noteOf)
  if (!note.editor) note.take()
  note.focus()
  note.show()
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
    const note = noteFor(noteOf)
    if (note.editor) writeOn(note.editor)
    else if (!note.hasWords) note.take(before)
    typeInto(noteOf)
  }
  addEventListener('keydown', goOn, options)
  addEventListener('pointerdown', () => leaving.abort(), options)
}

/** Tells how an open page comes to show the note, until the returned function is called. */
export function offerWayToNote(noteOf: string, show: () => void): () => void {
  return noteFor(noteOf).offerWay(show)
}

/** Tells where on the page a note will be, until the returned function is called. What is typed for it is seen there. */
export function offerPlace(noteOf: string, place: HTMLElement): () => void {
  return noteFor(noteOf).offerPlace(place)
}

/**
 * Has the words for a note kept somewhere safe until it has them, or until the returned function is called: `keep` hears of them after each
 * key. Those that an earlier run of the app has kept stand before what was typed since.
 */
export function offerKeeper(noteOf: string, keep: (words: KeptWords | undefined) => void, earlier?: KeptWords): () => void {
  return noteFor(noteOf).offerKeeper(keep, earlier)
}

/** No page will put what is typed for a note into it. What the device has kept is sent without one. */
export function leaveToDevice(noteOf: string): void {
  notes.get(noteOf)?.leaveToDevice()
}

/** Whether a page puts what is typed for a note into it, or is about to. */
export function isOnPage(noteOf: string): boolean {
  return isOpened(noteOf) || Boolean(notes.get(noteOf)?.isOnPage)
}

/** Puts words that were kept for a note into it, and whatever else was typed for it, while no page shows it. */
export function putWordsInto(noteOf: string, editor: Editor, kept: KeptWords): void {
  const note = noteFor(noteOf)
  note.restore(kept)
  note.handOver(editor)
}

/** Puts the caret back into a note that is on the screen, or on its way there. */
export function returnToNote(noteOf: string): void {
  notes.get(noteOf)?.focus()
}

/** Leads back to the note on the screen, or to the words that stand in its place, and tells whether there are any. Who has only read there reads on. */
export function returnToOpenNote(): boolean {
  return openNote()?.goBack() ?? false
}

/** Puts the caret back into the note on the screen, or into the words that stand in its place, and tells whether there are any. */
export function writeInOpenNote(): boolean {
  return openNote()?.focus() ?? false
}

/** Tells that a note can be written in, until the returned function is called. */
export function offerNote(noteOf: string, editor: Editor): () => void {
  const note = noteFor(noteOf)
  // The latest is the open one.
  notes.delete(noteOf)
  notes.set(noteOf, note)
  if (opened?.noteOf === noteOf) opened.cameAt ??= Date.now()
  const isToWrite = isOpened(noteOf) && editor.isEmpty && !isTextField(document.activeElement)
  const stopWatching = watchWriter(editor)
  const withdraw = note.offerEditor(editor)
  if (isToWrite) note.focus()
  return () => {
    stopWatching()
    withdraw()
  }
}

/** Whether words wait for a note that has not come yet. */
export function isTypedAhead(noteOf: string): boolean {
  return notes.get(noteOf)?.hasWords ?? false
}

/** Whether they need a line of their own there: their writer does not go on with the last one. */
export function isNewLineAhead(noteOf: string): boolean {
  return notes.get(noteOf)?.needsLine ?? false
}

/** The note will never come: its meeting is deleted. */
export function dropTypedAhead(noteOf: string): void {
  notes.get(noteOf)?.drop()
}

/** The next user's notes get none of it. */
export function forgetWhatIsTypedAhead(): void {
  dropOpened()
  for (const note of notes.values()) {
    note.drop()
    note.leaveToDevice()
  }
}

function takeFirstLetter(event: KeyboardEvent): void {
  const { activeElement } = document
  // In a menu a letter chooses.
  if (!opened || !writesFirstLetter(event) || isTextField(activeElement) || activeElement?.closest('[role="menu"]')) return
  const note = noteFor(opened.noteOf)
  if (note.isBehindOther || Date.now() - (opened.cameAt ?? Infinity) > OPENING_MS) return dropOpened()
  if (!note.editor) return note.takeLetter()
  beginLine(note.editor)
  writeOn(note.editor)
}

function dropOpened(): void {
  removeEventListener('keydown', takeFirstLetter, true)
  opened = undefined
}

/** The note on the screen, or the one whose words stand in its place. */
function openNote(): AwaitedNote | undefined {
  const all = [...notes.values()]
  return all.findLast(({ editor }) => editor) ?? all.find(({ isSeenAhead }) => isSeenAhead)
}
