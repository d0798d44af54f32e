/*
 * Checks what becomes of keys pressed for a note that is not there yet: a text field takes them,
 * and their text goes into the note's editor once that is offered under the same id. Most cases
 * ask for the keyboard, write, offer an editor or a place on the page, and then compare the note's
 * text with what has the focus. Waiting words outlive the page that showed them, so cases keep
 * apart by their ids and drop words that no note has taken.
 */
import { render } from '@testing-library/react'
import { Editor } from '@tiptap/core'
import { expect, it, vi } from 'vitest'
import { noteSchemaExtensions } from '#packages/editor/schema/note-schema.ts'
import { createLocalNoteDraft } from '../drafts/open-draft.ts'
import { pass, setUpNotesWorld } from '../testing/notes-world.ts'
import { SignedIn } from '../testing/signed-in.tsx'
import { LocalFirstNoteEditor } from './local-first-note-editor.tsx'
import {
  dropTypedAhead,
  goOnIn,
  nameOpened,
  offerKeeper,
  offerNote,
  offerPlace,
  offerWayToNote,
  returnToNote,
  returnToOpenNote,
  turnToNotes,
  typeInto,
  typeIntoOpened
} from './type-ahead.ts'

setUpNotesWorld()
const editor = () => document.querySelector<HTMLElement>('.ProseMirror')!

/** Answers with the field that has the keyboard while no note is there. */
function ask(noteOf: string): HTMLTextAreaElement {
  typeInto(noteOf)
  return document.activeElement as HTMLTextAreaElement
}

/**
 * The editor offers itself under its draft's id, so `show('second')` brings the note for which
 * `ask('second')` has been waiting. The returned function takes the editor off the page again.
 */
async function show(draftId: string): Promise<() => void> {
  const { unmount } = render(<LocalFirstNoteEditor draft={createLocalNoteDraft('acme', 'ann', draftId)} />, { wrapper: SignedIn })
  await pass(500)
  return unmount
}

it('puts what was typed before a note was there into that note, as if typed there', async () => {
  const field = ask('second')
  // "- " has to start a list and the line break a second item, as the same keys would in the
  // editor. Text that was merely inserted would keep its dash.
  field.value = '- prices\nshifts'
  const leave = await show('first')
  // A note with another id has come first: it must take neither the words nor the keyboard.
  expect([editor().textContent, document.activeElement]).toEqual(['', field])
  leave()
  await show('second')
  expect([...editor().querySelectorAll('li')].map((item) => item.textContent)).toEqual(['prices', 'shifts'])
  expect([document.activeElement === editor(), field.isConnected]).toEqual([true, false])
})

it('has the first Enter for a note that has words begin one line, also before the note is there', () => {
  const open = () => new Editor({ element: document.body, extensions: noteSchemaExtensions, content: '<p>Prices</p>' })
  // Joins the blocks with "|", so "Prices|" means that paragraph with an empty one below it.
  const lines = (note: Editor) => note.getText({ blockSeparator: '|' })
  const first = open()
  const leave = offerNote('tenth', first)
  // Who has walked there by keys.
  for (const [type, key] of [
    ['keyup', 'Tab'],
    ['keydown', 'Enter']
  ] as const)
    first.view.dom.dispatchEvent(new KeyboardEvent(type, { key, bubbles: true, cancelable: true }))
  // The first Enter is used up by making the line; if it also did its usual work, there would be
  // two empty lines, "Prices||".
  expect(lines(first)).toBe('Prices|')
  leave()
  first.destroy()

  // The leading line break counts as that first Enter, so no empty line comes between "Prices" and
  // "Shifts".
  ask('eleventh').value = '\nShifts'
  const second = open()
  offerNote('eleventh', second)()
  expect(lines(second)).toBe('Prices|Shifts')
  second.destroy()
})

it('puts what is typed while a note is being opened into it, also when its recording is started or its meeting made meanwhile', async () => {
  const open = (noteOf: string, text: string, content = '') => {
    const note = new Editor({ element: document.body, extensions: noteSchemaExtensions, content })
    // Offers the note and withdraws it at once, so the waiting words have to go in during the call
    // itself.
    offerNote(noteOf, note)()
    expect(note.getText({ blockSeparator: '|' })).toBe(text)
    note.destroy()
  }
  // A dispatched key event writes no text. The helper therefore looks for the focus again after
  // the event and adds the letter to the field, if the key has led to one, as a browser would.
  const press = (key: string) => {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    const field = document.activeElement
    if (field instanceof HTMLTextAreaElement) field.setRangeText(key, field.value.length, field.value.length, 'end')
  }
  typeIntoOpened('fourteenth')
  for (const key of 'Prices') press(key)
  open('fourteenth', 'Prices')
  typeIntoOpened('fifteenth')
  // None of these keys may begin to write, since they scroll, move or close things on a page that
  // is being read. The "x" after them still does.
  for (const key of [' ', 'Enter', 'Escape', 'Tab', 'ArrowDown']) press(key)
  expect(document.activeElement).toBe(document.body)
  press('x')
  open('fifteenth', 'Shifts|x', '<p>Shifts</p>')
  // Who types nothing until it is seen reads it.
  typeIntoOpened('read')
  open('read', 'Shifts', '<p>Shifts</p>')
  // Once the note has been on screen for a while, a letter belongs to the page again and brings up
  // no field.
  await pass(3000)
  press('x')
  expect(document.activeElement).toBe(document.body)
  typeIntoOpened('sixteenth')
  for (const key of 'Dates') press(key)
  // Starting the recording asks for the keyboard under the same id, and must go on with "Dates"
  // instead of beginning anew.
  typeInto('sixteenth')
  open('sixteenth', 'Shifts|Dates', '<p>Shifts</p>')
  // Words wait for that meeting already, which the calendar's list doesn't know yet.
  const waiting = ask('its meeting')
  waiting.value = 'Ramps'
  // Takes the keyboard away from the meeting's field, so that the next letters are typed for the
  // event and two sets of words wait.
  waiting.blur()
  typeIntoOpened('event')
  for (const key of 'Terms') {
    press(key)
    // Together these pauses are far longer than the one above, yet typing goes on, because no note
    // has been seen yet.
    await pass(3000)
  }
  // Joins both sets under the meeting's id. The meeting's earlier words come first and the event's
  // get a line of their own.
  nameOpened('event', 'its meeting')
  open('its meeting', 'Ramps|Terms')
  expect(document.querySelector('textarea')).toBeNull()
})

it('shows and keeps what is typed for a note that was opened and has not come, from the first letter on', () => {
  typeIntoOpened('late')
  const place = document.body.appendChild(document.createElement('div'))
  const leave = offerPlace('late', place)
  const keep = vi.fn()
  offerKeeper('late', keep)
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'D', bubbles: true }))
  const field = document.activeElement as HTMLTextAreaElement
  field.value = 'D'
  // Setting `value` from code fires no event, so the keeper would not hear of the letter without
  // this one.
  field.dispatchEvent(new Event('input'))
  expect([place.contains(field), keep.mock.lastCall]).toMatchObject([true, [{ text: 'D' }]])
  leave()
  // No note has come for these words, so they are dropped here and cannot reach a later case.
  dropTypedAhead('late')
})

it('begins a line for the first letter also where the note is there already', () => {
  const note = new Editor({ element: document.body, extensions: noteSchemaExtensions, content: '<p>Prices</p>' })
  typeIntoOpened('prepared')
  const leave = offerNote('prepared', note)
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'D', bubbles: true }))
  // The key alone has to move the focus and make the new line; the letter is inserted afterwards,
  // because the dispatched event writes nothing.
  expect(note.view.hasFocus()).toBe(true)
  note.commands.insertContent('D')
  expect(note.getText({ blockSeparator: '|' })).toBe('Prices|D')
  leave()
  note.destroy()
})

it('leaves a letter to the menu that it chooses from, before the note is there and after', () => {
  const note = new Editor({ element: document.body, extensions: noteSchemaExtensions, content: '<p>Prices</p>' })
  const menu = document.body.appendChild(document.createElement('div'))
  // An element without a tab index cannot take the focus, and the case needs the key to come from
  // inside a focused menu.
  Object.assign(menu, { role: 'menu', tabIndex: -1 })
  menu.focus()
  const press = () => menu.dispatchEvent(new KeyboardEvent('keydown', { key: 'd', bubbles: true }))
  typeIntoOpened('with a menu')
  press()
  const leave = offerNote('with a menu', note)
  press()
  expect([document.activeElement, document.querySelector('textarea')]).toEqual([menu, null])
  expect(note.getText({ blockSeparator: '|' })).toBe('Prices')
  leave()
  note.destroy()
  menu.remove()
})

it('leads to the notes whoever types before the page shows something else, and nobody after that', () => {
  const press = () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'D', bubbles: true }))
  const show = vi.fn()
  // The order of the rounds matters, as `show` is not reset: the first must leave it uncalled, the
  // second calls it once. In the first the page has its other content before the letter, in the
  // second the letter comes first.
  for (const isSeen of [true, false]) {
    typeIntoOpened('summarised')
    if (!isSeen) press()
    const withdraw = offerWayToNote('summarised', show)
    if (isSeen) press()
    expect([show.mock.calls.length, document.activeElement === document.body]).toEqual(isSeen ? [0, true] : [1, false])
    withdraw()
    turnToNotes()
  }
  dropTypedAhead('summarised')
})

it('gives the keyboard to no note whose page was left, and shows its words again on the way back', () => {
  const field = ask('left')
  field.value = 'Prices'
  const leave = offerPlace('left', document.body.appendChild(document.createElement('div')))
  turnToNotes('next')
  leave()
  // The field has left the document with its page, so focusing it has no effect and the body keeps
  // the keyboard.
  field.focus()
  expect([field.isConnected, document.activeElement]).toEqual([false, document.body])
  turnToNotes('left')
  // The same element comes back with its text, not a new field filled with a copy.
  expect([ask('left') === field, field.isConnected, field.value]).toEqual([true, true, 'Prices'])
  dropTypedAhead('left')
})

it('goes on where its writer was, when the page has turned from a note to its meeting’s summary', () => {
  const press = (key: string) => document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  const content = ['They plan', 'Prices'].map((text) => ({ type: 'paragraph', attrs: { id: text }, content: [{ type: 'text', text }] }))
  const note = new Editor({ element: document.body, extensions: noteSchemaExtensions, content: { type: 'doc', content } })
  const leave = offerNote('turned', note)
  // The text of the first paragraph starts at position 1 and has nine characters, so 10 is the end
  // of "They plan".
  note.commands.setTextSelection(10)
  // The key and the press tell that the user has chosen this place. As dispatched events they do
  // not move the caret, which stays at 10.
  press('ArrowLeft')
  note.view.dom.dispatchEvent(new Event('mousedown'))
  leave()

  goOnIn('turned')
  // These scroll the summary that is now on the page, so they must not bring up the field.
  for (const key of ['PageDown', ' ']) press(key)
  expect(document.activeElement).toBe(document.body)
  press('s')
  const field = document.activeElement as HTMLTextAreaElement
  field.setRangeText('shifts', field.selectionStart, field.selectionEnd, 'end')
  offerNote('turned', note)()
  // The words continue the line where the caret was, with a space that nobody typed, instead of
  // going to a new line at the end.
  expect(note.getText({ blockSeparator: '|' })).toBe('They plan shifts|Prices')
  note.destroy()

  // The first letter finds the note there, which has not heard of its key.
  const unwritten = new Editor({ element: document.body, extensions: noteSchemaExtensions, content: '<p>Prices</p>' })
  goOnIn('unwritten')
  press('D')
  // The note comes between the key and its letter: the field has been brought up by "D" but is
  // still empty. The line has to be made all the same, and "a" must not make another.
  const leaveUnwritten = offerNote('unwritten', unwritten)
  unwritten.commands.insertContent('D')
  press('a')
  unwritten.commands.insertContent('a')
  expect(unwritten.getText({ blockSeparator: '|' })).toBe('Prices|Da')
  leaveUnwritten()
  unwritten.destroy()

  goOnIn('turned')
  // Pressing anywhere on the page ends the wish to go on writing, so the next letter is the
  // page's.
  document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  press('x')
  expect(document.activeElement).toBe(document.body)
})

it('leads back to the words for a note that is on its way, while its page is open', () => {
  const field = ask('thirteenth')
  const leave = offerPlace('thirteenth', document.body.appendChild(document.createElement('div')))
  field.blur()
  // The call names no note. It finds the one whose place is offered, and answers false as soon as
  // that place is withdrawn.
  expect([returnToOpenNote(), document.activeElement === field]).toEqual([true, true])
  leave()
  expect(returnToOpenNote()).toBe(false)
  dropTypedAhead('thirteenth')
})

it('leaves the caret with the word to which its writer has gone back', async () => {
  const field = ask('twelfth')
  field.value = 'The shift\non paper'
  // "The shift" has nine characters, so the caret stands before the line break. In the note it has
  // to be at offset 9 of the first paragraph, not behind the last word.
  field.setSelectionRange(9, 9)
  await show('twelfth')
  const { selection } = (editor() as HTMLElement & { editor: Editor }).editor.state
  expect([selection.$head.parent.textContent, selection.$head.parentOffset]).toEqual(['The shift', 9])
})

it('leaves the keyboard with whoever has turned to something else', async () => {
  ask('third').value = 'Hello'
  const search = document.body.appendChild(document.createElement('input'))
  // The words still have to arrive, but the focus may not follow them out of the search field.
  search.focus()
  await show('third')
  expect([editor().textContent, document.activeElement]).toEqual(['Hello', search])
  search.remove()
})

it('keeps what is typed for each note until that comes, also by whoever has pressed something meanwhile', async () => {
  ask('fourth').value = 'For the fourth'
  const field = ask('fifth')
  const cancel = document.body.appendChild(document.createElement('button'))
  cancel.focus()
  returnToNote('fifth')
  expect(document.activeElement).toBe(field)
  const leave = await show('fourth')
  // The fourth note gets its words while the keyboard stays in the field of the fifth, for which
  // the user is writing.
  expect([editor().textContent, document.activeElement]).toEqual(['For the fourth', field])
  leave()
  await show('fifth')
  expect(document.activeElement).toBe(editor())
  cancel.remove()
})

it('drops it with a meeting that is deleted', () => {
  const field = ask('ninth')
  dropTypedAhead('ninth')
  expect(field.isConnected).toBe(false)
})

// "Dead" is a key name longer than one letter that still begins to write, so it must get a line
// just as "O" does.
it.each(['O', 'Dead'])('leaves the last line to whoever wrote it: the first own words get an empty one, begun with %s', (first) => {
  const note = new Editor({ element: document.body, extensions: noteSchemaExtensions, content: '<p>Prices</p><p>Send the report.</p>' })
  const lines = () => note.getText({ blockSeparator: '|' })
  const key = (key: string) => note.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  const withdraw = offerNote('sixth', note)
  typeInto('sixth')
  // Whoever only reads changes nothing.
  key('Shift')
  expect(lines()).toBe('Prices|Send the report.')

  key(first)
  note.commands.insertContent('Own')
  expect(lines()).toBe('Prices|Send the report.|Own')

  // Now the user has chosen a place.
  note.commands.setTextSelection(note.state.doc.content.size - 5)
  // Asking for the keyboard again must not move the caret to the end: the user has a line of his
  // own by now, so "!" goes where the selection was put and no fourth line appears.
  typeInto('sixth')
  key('!')
  note.commands.insertContent('!')
  expect(lines()).toBe('Prices|Send the report.!|Own')
  withdraw()
  note.destroy()
})

it('lets the first own words replace what is selected', () => {
  const note = new Editor({ element: document.body, extensions: noteSchemaExtensions, content: '<p>Prices</p><p>Send the report.</p>' })
  const withdraw = offerNote('seventh', note)
  typeInto('seventh')
  // Selecting comes after `typeInto`, which may place the caret itself. Beginning a line now would
  // move the selection to the end and leave both old paragraphs standing.
  note.commands.selectAll()
  note.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'O', bubbles: true }))
  note.commands.insertContent('Own')
  expect(note.getText()).toBe('Own')
  withdraw()
  note.destroy()
})
