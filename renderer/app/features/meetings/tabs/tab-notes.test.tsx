/*
 * Renders the notes tab on a fake room and checks where keys, pastes and the keyboard itself end
 * up while a note is read, begun or not yet editable. Text put straight into room.doc plays what
 * is there already or what a colleague writes, while the user's part goes through DOM events and
 * editor commands. The waits let the editor and the room exchange their edits before the outcome
 * is compared.
 */
import { render } from '@testing-library/react'
import type { Editor } from '@tiptap/core'
import { expect, it, onTestFinished, vi } from 'vitest'
import * as Y from 'yjs'
import { room } from '../../notes/testing/fake-notes-room.ts'
import { offerKeeper, returnToOpenNote, typeInto } from '../../notes/editing/type-ahead.ts'
import { paragraphsOf, pass, setUpNotesWorld, type } from '../../notes/testing/notes-world.ts'
import { SignedIn } from '../../notes/testing/signed-in.tsx'
import { TabNotes } from './tab-notes.tsx'

setUpNotesWorld()
const dom = () => document.querySelector<HTMLElement & { editor: Editor }>('.ProseMirror')!
/**
 * A Yjs fragment turns into a string here, so toBe can compare the content of two moments.
 */
const blocks = () => room.doc.getXmlFragment('default').toJSON()

async function show(meetingId: string, ...lines: string[]): Promise<void> {
  // The lines are in the room before the editor is, so it meets them as existing text.
  for (const line of lines) type(room.doc, line)
  render(
    <main>
      <TabNotes meetingId={meetingId} noteId={meetingId} onRetry={() => {}} />
    </main>,
    { wrapper: SignedIn }
  )
  await pass(500)
}

/** Presses a key where the keyboard is. What it writes goes to whatever has the keyboard by then. */
function press(key: string): KeyboardEvent {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  document.activeElement!.dispatchEvent(event)
  // A made-up keydown writes nothing by itself, so a character is inserted by hand unless a
  // handler prevented it. The active element is asked for again because a handler may have moved
  // the keyboard. Names such as Enter are longer than one character and insert nothing.
  if (!event.defaultPrevented && key.length === 1 && document.activeElement === dom()) {
    const { view, state } = dom().editor
    view.dispatch(state.tr.insertText(key))
  }
  return event
}

it.each([
  ['the assistant is closed', () => returnToOpenNote()],
  [
    'a source’s number is pressed',
    () => {
      const source = document.createElement('span')
      source.className = 'citation-ref-node'
      dom().append(source)
      // dispatchEvent returns false once a handler has prevented the default. Only otherwise is
      // the focus imitated that a browser gives on a press.
      if (source.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))) dom().editor.view.focus()
      source.remove()
    }
  ]
])('leaves the page’s keys to whoever reads when %s, and a letter to the note', async (_, come) => {
  type(room.doc, 'Prices')
  // The editor wants an empty line behind any other end.
  const heading = new Y.XmlElement('heading')
  heading.insert(0, [new Y.XmlText('Shifts')])
  room.doc.getXmlFragment('default').push([heading])
  const before = blocks()
  await show('read')
  const heard: string[] = []
  const hear = ({ key, target }: KeyboardEvent) => {
    // Keys that were pressed inside the editor do not count as heard by the page.
    if (target !== dom()) heard.push(key)
  }
  addEventListener('keydown', hear)
  for (const key of [' ', 'Backspace', 'Delete', 'Enter', 'PageDown', 'Tab', 'Escape']) {
    // Each key is tried right after coming back. The second press shows that the first did not
    // give the keyboard to the note.
    come()
    // What the page does by itself, such as scrolling, is not prevented.
    expect([press(key).defaultPrevented, press(key).defaultPrevented]).toEqual([false, false])
    expect(heard.splice(0)).toEqual([key, key])
  }
  removeEventListener('keydown', hear)
  await pass(500)
  expect(blocks()).toBe(before)

  for (const key of 'my own') press(key)
  await pass(500)
  // The first letter takes the keyboard into the note, on a new line behind the heading. The space
  // in the middle is text by then, unlike the one pressed while reading.
  expect(paragraphsOf(room.doc)).toEqual(['Prices', 'Shifts', 'my own'])
})

it('leaves a colleague’s first line in an empty note to them', async () => {
  await show('empty')
  expect(document.activeElement).toBe(dom())
  dom().dispatchEvent(new Event('mousedown'))
  // The line arrives when the caret already stands in the empty note, and the letters typed next
  // must still not join it.
  type(room.doc, 'Theirs')
  await pass(500)
  for (const key of 'own') press(key)
  await pass(500)
  expect(paragraphsOf(room.doc)).toEqual(['Theirs', 'own'])
})

it.each([
  ['heading', (editor: Editor) => editor.commands.toggleHeading({ level: 1 })],
  ['bulletList', (editor: Editor) => editor.commands.toggleBulletList()],
  ['codeBlock', (editor: Editor) => editor.commands.setNode('codeBlock')]
])('has the first words of a note that begins with an empty %s stand in that', async (kind, begin) => {
  await show(kind)
  press('/')
  // Positions 1 to 2 hold just the slash, so the block is empty again before its kind changes.
  dom().editor.commands.deleteRange({ from: 1, to: 2 })
  begin(dom().editor)
  for (const key of 'own') press(key)
  const { $head } = dom().editor.state.selection
  // Depth 1 is the outermost block. In a list the text sits deeper, in the parent of the caret.
  expect([$head.node(1).type.name, $head.parent.textContent]).toEqual([kind, 'own'])
})

it.each([
  ['is about to write', () => typeInto('pasted')],
  ['has only read until then', () => returnToOpenNote()]
])('has what is selected deleted, and a paste stand on a line of its own, by whoever %s', async (_, come) => {
  await show('pasted', 'Dates')
  const pressControl = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true, cancelable: true }))
  come()
  pressControl('v')
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'own')
  document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  await pass(500)
  expect(paragraphsOf(room.doc).slice(-2)).toEqual(['Dates', 'own'])

  come()
  // The shortcut's keydown selects nothing by itself here, so the selection follows as a command.
  // Backspace must then reach the editor, although without a selection it is left to the page.
  pressControl('a')
  dom().editor.commands.selectAll()
  press('Backspace')
  await pass(500)
  expect(paragraphsOf(room.doc).join('')).toBe('')
})

it('leaves what was typed ahead in sight, and on the device, while the note lets itself only be read', async () => {
  // The editor knows no such element, and the note stays read-only until it is deleted below.
  room.doc.getXmlFragment('default').push([new Y.XmlElement('hologram')])
  typeInto('foreign')
  const field = document.activeElement as HTMLTextAreaElement
  field.value = 'Mine'
  const keep = vi.fn()
  // offerKeeper returns the way to withdraw the keeper, which keeps it out of later tests.
  onTestFinished(offerKeeper('foreign', keep))
  await show('foreign')
  const isInPlace = field.closest('[data-note-ahead]') !== null
  expect([isInPlace, document.activeElement === field, keep.mock.lastCall]).toMatchObject([true, true, [{ text: 'Mine' }]])
  room.doc.getXmlFragment('default').delete(0, 1)
  await pass(500)
  // The keeper's last call carries undefined: the text is in the note now, and nothing is left to
  // keep.
  expect([paragraphsOf(room.doc), document.activeElement === dom(), keep.mock.lastCall]).toEqual([['Mine'], true, [undefined]])
})
