import { cleanup, render, waitFor } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { Awareness } from 'y-protocols/awareness'
import { Doc } from 'yjs'
import { writeNoteContent, type NoteContent } from '../schema/index.ts'
import { NoteCanvasEditor } from './note-canvas-editor.tsx'

afterEach(cleanup)

// Without it the typesetter refuses to work, and the test's browser doesn't say.
Object.defineProperty(document, 'compatMode', { value: 'CSS1Compat' })

function show(...content: NoteContent[]): HTMLElement {
  const ydoc = new Doc()
  writeNoteContent(ydoc, { type: 'doc', content })
  const provider = { awareness: new Awareness(ydoc), synced: true, on: () => {}, off: () => {} }
  return render(<NoteCanvasEditor ydoc={ydoc} provider={provider} />).container
}

it('shows a link whose stored address is no text', () => {
  const text = { type: 'text', text: 'Look', marks: [{ type: 'link', attrs: { href: 5 } }] }
  expect(show({ type: 'paragraph', content: [text] }).textContent).toContain('Look')
})

it('leaves formulas as they are written that would grow to millions of signs, and typesets a usual one', async () => {
  const endless = [
    `\\def\\a{${'x'.repeat(2000)}}${'\\a'.repeat(999)}`,
    `\\tag{x}${'\\df@tag'.repeat(500)}`,
    'x'.repeat(6000),
    'x^{'.repeat(1500)
  ]
  const shown = show(...[...endless, 'y^2'].map((latex) => ({ type: 'blockMath', attrs: { latex } })))
  await waitFor(() => expect(shown.querySelector('.katex')).not.toBeNull(), { timeout: 10_000 })
  const formulas = Array.from(shown.querySelectorAll('[data-type="block-math"]'), ({ textContent }) => textContent)
  expect(formulas.slice(0, -1)).toEqual(endless)
})
