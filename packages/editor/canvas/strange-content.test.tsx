/*
 * Mounts the note canvas on Yjs documents with misplaced, mistyped or very costly content, and
 * checks that the words still reach the page. Most content goes through `show`, which writes it
 * into a new document and passes that on to `showNote` for drawing. The first test calls
 * `showNote` itself, because it must keep hold of the document to change it under the mounted
 * editor.
 */
import { act, cleanup, render, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { Awareness } from 'y-protocols/awareness'
import { Doc, XmlElement, XmlText } from 'yjs'
import { NOTE_FRAGMENT, noteContentFromMarkdown, writeNoteContent, type NoteContent } from '../schema/index.ts'
import { NoteCanvasEditor } from './note-canvas-editor.tsx'

afterEach(cleanup)

// Without it the typesetter refuses to work, and the test's browser doesn't say.
Object.defineProperty(document, 'compatMode', { value: 'CSS1Compat' })

function showNote(ydoc: Doc): HTMLElement {
  // Nothing connects here, so the provider claims to be synced from the start and its listeners
  // are never called.
  const provider = { awareness: new Awareness(ydoc), synced: true, on: () => {}, off: () => {} }
  return render(<NoteCanvasEditor ydoc={ydoc} provider={provider} />).container
}

function show(...content: NoteContent[]): HTMLElement {
  const ydoc = new Doc()
  writeNoteContent(ydoc, { type: 'doc', content })
  return showNote(ydoc)
}

it.each([
  ['a text in a row', 'tableRow', () => new XmlText('Loose')],
  ['a note in a cell', 'tableCell', () => new XmlElement('doc')],
  ['a paragraph in a paragraph', 'paragraph', () => new XmlElement('paragraph')],
  ['an empty list in a row', 'tableRow', () => new XmlElement('bulletList')]
])('shows the words of a note in which another program has put %s', (_, place, make) => {
  const ydoc = new Doc()
  writeNoteContent(ydoc, noteContentFromMarkdown('Budget\n\n| Plan |\n| - |\n| today |'))
  const shown = showNote(ydoc)
  const note = ydoc.getXmlFragment(NOTE_FRAGMENT)
  const added = make()
  // The `instanceof` comes first because the walker also meets texts, which have no `nodeName`.
  const [parent] = Array.from(note.createTreeWalker((part) => part instanceof XmlElement && part.nodeName === place)) as XmlElement[]
  // Pushed straight into the shared document, the part passes no editor that could refuse or
  // repair it.
  act(() => parent!.push([added]))
  // Each change builds the copy anew.
  act(() => (note.get(0) as XmlElement).setAttribute('textAlign', 'left'))
  for (const word of ['Budget', 'Plan', 'today', ...(added instanceof XmlText ? ['Loose'] : [])]) expect(shown.textContent).toContain(word)
  // A canvas that shows such a note must not be editable.
  expect(shown.querySelector('[contenteditable="true"]')).toBeNull()
})

it('shows a link whose stored address is no text', () => {
  const text = { type: 'text', text: 'Look', marks: [{ type: 'link', attrs: { href: 5 } }] }
  expect(show({ type: 'paragraph', content: [text] }).textContent).toContain('Look')
})

it('leaves formulas as they are written that would grow to millions of signs, and typesets a usual one', async () => {
  // The first formula has about 4,000 signs, but its macro of 2,000 letters is used 999 times,
  // which makes 1,998,000 letters.
  const endless = [
    `\\def\\a{${'x'.repeat(2000)}}${'\\a'.repeat(999)}`,
    `\\tag{x}${'\\df@tag'.repeat(500)}`,
    'x'.repeat(6000),
    'x^{'.repeat(1500)
  ]
  const shown = show(...[...endless, 'y^2'].map((latex) => ({ type: 'blockMath', attrs: { latex } })))
  // Only the last formula, `y^2`, is to be typeset, so its appearance shows that the typesetter
  // has been at work before the others are compared.
  await waitFor(() => expect(shown.querySelector('.katex')).not.toBeNull(), { timeout: 10_000 })
  const formulas = Array.from(shown.querySelectorAll('[data-type="block-math"]'), ({ textContent }) => textContent)
  expect(formulas.slice(0, -1)).toEqual(endless)
})
