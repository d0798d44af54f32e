/*
 * Checks that words typed for a note that has not come yet outlast a run of the app, reach the
 * note once, and then leave the device. The helpers mount the hook, type into the field that waits
 * in the note's place, and end a run by clearing what is in memory before unmounting. What the
 * next run brings back has to come from `world.store.records`. Offering an editor is the note's
 * arrival, which moves the words into it.
 */
import { renderHook } from '@testing-library/react'
import { Editor } from '@tiptap/core'
import { expect, it, onTestFinished } from 'vitest'
import { noteSchemaExtensions } from '#packages/editor/schema/note-schema.ts'
import { pass, setUpNotesWorld } from '../testing/notes-world.ts'
import { SignedIn } from '../testing/signed-in.tsx'
import { forgetWhatIsTypedAhead, offerNote, typeInto, typeIntoOpened } from './type-ahead.ts'
import { useWordsOnDevice } from './words-on-device.ts'

const world = setUpNotesWorld()

/** Opens a meeting's page, whose note has not come. */
async function open(meetingId: string): Promise<() => void> {
  const { unmount } = renderHook(() => useWordsOnDevice(meetingId), { wrapper: SignedIn })
  // The hook loads the record first and offers its keeper only after that.
  await pass(100)
  return unmount
}

async function type(meetingId: string, text: string): Promise<void> {
  typeInto(meetingId)
  const field = document.activeElement as HTMLTextAreaElement
  field.setRangeText(text, field.selectionStart, field.selectionEnd, 'end')
  // `setRangeText` fires no event, and the keeper hears of new words only through `input`.
  field.dispatchEvent(new Event('input'))
  await pass(200)
}

/** As at the end of the app, or when its user signs out. */
function leave(close: () => void): void {
  // The map of notes belongs to the module, so unmounting alone would leave the words in memory.
  forgetWhatIsTypedAhead()
  close()
}

function noteOf(...lines: string[]): Editor {
  const content = lines.map((line) => `<p>${line}</p>`).join('')
  const editor = new Editor({ element: document.body, extensions: noteSchemaExtensions, content })
  onTestFinished(() => editor.destroy())
  return editor
}

const linesOf = (editor: Editor) => editor.getText({ blockSeparator: '|' })

it.each(['before', 'after'])(
  'brings back what was typed for a note that had not come, %s the next words, and keeps it until the note has it',
  async (when) => {
    const close = await open('m')
    await type('m', 'Prices')
    await type('m', '\nShifts')
    leave(close)
    expect(document.querySelector('textarea')).toBeNull()

    // An empty field with the keyboard already counts as taken, so the kept text gets a line break
    // behind it and `Dates` starts its own line.
    typeInto('m')
    if (when === 'after') await type('m', 'Dates')
    await open('m')
    if (when === 'before') await type('m', 'Dates')
    const note = noteOf('Prepared')
    expect(world.store.records.size).toBe(1)
    onTestFinished(offerNote('m', note))
    expect(linesOf(note)).toBe('Prepared|Prices|Shifts|Dates')
    await pass(200)
    expect(world.store.records.size).toBe(0)
  }
)

it('adds to the words that were kept what is typed right after the meeting was opened', async () => {
  let close = await open('m')
  await type('m', 'Prices')
  leave(close)
  // Has to follow `leave`, which also forgets the opened note and its key listener.
  typeIntoOpened('m')
  close = await open('m')
  // The note has not come, so `cameAt` is unset and the two-second limit can't have passed. The
  // key only moves the keyboard to the field; the letter is put in by hand below.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'D', bubbles: true }))
  const field = document.activeElement as HTMLTextAreaElement
  field.setRangeText('D', field.selectionStart, field.selectionEnd, 'end')
  field.dispatchEvent(new Event('input'))
  const note = noteOf('')
  onTestFinished(offerNote('m', note))
  expect(linesOf(note)).toBe('Prices|D')
  leave(close)
})

it('begins a new line for whoever writes on after the next start, when the note has the words already', async () => {
  let close = await open('m')
  await type('m', 'Prices')
  leave(close)
  close = await open('m')
  const note = noteOf('Prepared')
  onTestFinished(offerNote('m', note))
  typeInto('m')
  note.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'D', bubbles: true }))
  note.commands.insertContent('Dates')
  expect(linesOf(note)).toBe('Prepared|Prices|Dates')
  leave(close)
})

it('leaves the caret with whoever mends a kept word as the note comes', async () => {
  let close = await open('m')
  await type('m', 'Prices dates')
  leave(close)
  close = await open('m')
  typeInto('m')
  const field = document.activeElement as HTMLTextAreaElement
  // Splits the text into `Prices` and ` dates`. Both are typed into the note, then the caret
  // returns between them, where the comma goes.
  field.setSelectionRange(6, 6)
  const note = noteOf('Prepared')
  onTestFinished(offerNote('m', note))
  note.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: ',', bubbles: true }))
  note.commands.insertContent(',')
  expect(linesOf(note)).toBe('Prepared|Prices, dates')
  leave(close)
})

it('gives no note its words twice, though the app ended before the device knew that it has them', async () => {
  let close = await open('m')
  await type('m', '- Prices')
  // Copied while it exists: the record is deleted once the note has the words.
  const kept = [...world.store.records.values()][0]!
  const note = noteOf('Prepared')
  offerNote('m', note)()
  expect(note.getHTML()).toMatch(/<li.*Prices/)
  const written = linesOf(note)
  await pass(200)
  leave(close)

  world.store.records.set(kept.draftId, kept)
  const withdraw = offerNote('m', note)
  close = await open('m')
  await pass(200)
  // The note holds a list item without the `- `, so the words are recognised by the id of their
  // block, not by their text.
  expect([linesOf(note), world.store.records.size]).toEqual([written, 0])
  withdraw()
  leave(close)
})

it.each(['before', 'after'])(
  'loses nothing of what is typed on %s the kept words are back, though the note had those when the app crashed',
  async (when) => {
    let close = await open('m')
    await type('m', 'Prices')
    const kept = [...world.store.records.values()][0]!
    const note = noteOf('Prepared')
    offerNote('m', note)()
    leave(close)
    await pass(200)

    world.store.records.set(kept.draftId, kept)
    if (when === 'before') await type('m', 'Dates')
    close = await open('m')
    if (when === 'after') await type('m', '\nDates')
    // And once more, with the note still on its way.
    const keptAnew = [...world.store.records.values()][0]!
    leave(close)
    await pass(200)
    world.store.records.set(keptAnew.draftId, keptAnew)
    close = await open('m')
    // The newest record holds `Prices\nDates` with the first one as its `earlier`. The note has
    // only the earlier id, so `Prices` is skipped and just `Dates` is typed.
    onTestFinished(offerNote('m', note))
    expect(linesOf(note)).toBe('Prepared|Prices|Dates')
    await pass(200)
    expect(world.store.records.size).toBe(0)
    leave(close)
  }
)

it('keeps nothing of what is deleted again', async () => {
  const close = await open('m')
  await type('m', 'Prices')
  const field = document.activeElement as HTMLTextAreaElement
  // A blank field has no words to keep, which makes the save loop delete the record.
  field.value = ''
  field.dispatchEvent(new Event('input'))
  await pass(200)
  expect(world.store.records.size).toBe(0)
  leave(close)
})
