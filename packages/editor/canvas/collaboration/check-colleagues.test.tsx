/*
 * Runs the note editor of one user against what the program of another says about himself, and
 * checks that the text still arrives and the caret is drawn with usable values. Ben has a document
 * and awareness but no editor. His states and words reach Ada as encoded updates, the way a
 * connection would bring them.
 */
import { cleanup, render, waitFor } from '@testing-library/react'
import { afterEach, expect, it, onTestFinished } from 'vitest'
import { applyAwarenessUpdate, Awareness, encodeAwarenessUpdate } from 'y-protocols/awareness'
import { applyUpdate, createRelativePositionFromTypeIndex, Doc, encodeStateAsUpdate, type XmlElement, type XmlText } from 'yjs'
import { NOTE_FRAGMENT, noteContentFromMarkdown, writeNoteContent } from '../../schema/index.ts'
import { NoteCanvasEditor } from '../note-canvas-editor.tsx'

afterEach(cleanup)

/**
 * Needs a note whose first block begins with text, as the paragraph `Plan` does.
 */
const firstText = (ydoc: Doc) => (ydoc.getXmlFragment(NOTE_FRAGMENT).get(0) as XmlElement).get(0) as XmlText

/** Ada's editor on a note that Ben's program has open too. */
function adasEditor() {
  const [ada, ben] = [new Doc(), new Doc()]
  onTestFinished(() => [ada, ben].forEach((ydoc) => ydoc.destroy()))
  writeNoteContent(ben, noteContentFromMarkdown('Plan'))
  const send = () => applyUpdate(ada, encodeStateAsUpdate(ben), 'room')
  send()
  const provider = { awareness: new Awareness(ada), synced: true, on: () => {}, off: () => {} }
  const { container } = render(<NoteCanvasEditor ydoc={ada} provider={provider} />)
  const bensAwareness = new Awareness(ben)
  return {
    shown: container.querySelector<HTMLElement>('.note-canvas-editor')!,
    // Takes anything, so that a test can send states no proper editor would make.
    benSays(state: unknown) {
      bensAwareness.setLocalState(state as object)
      applyAwarenessUpdate(provider.awareness, encodeAwarenessUpdate(bensAwareness, [ben.clientID]), 'room')
    },
    benWrites(words: string) {
      firstText(ben).insert(firstText(ben).length, words)
      send()
    },
    caret: createRelativePositionFromTypeIndex(firstText(ben), 2)
  }
}

/**
 * Well formed, but it points to an item that neither document has.
 */
const nowhere = { item: { client: 1, clock: 1 } }

it.each([
  { cursor: {} },
  { cursor: { anchor: nowhere, head: {} } },
  { cursor: { anchor: nowhere, head: { item: {} } } },
  { cursor: { anchor: nowhere, head: { tname: ['x'] } } }
])('takes in what Ben writes, although his program says of his caret %j', async (state) => {
  const { benSays, benWrites, shown } = adasEditor()
  benSays(state)
  // The caret has to reach the editor before the words do, or the test would not show that it does
  // no harm.
  await new Promise((resolve) => setTimeout(resolve, 10))
  benWrites(' by Ben')
  await waitFor(() => expect(shown.textContent).toBe('Plan by Ben'))
})

// Name and colour fall back separately: a bad name leaves a good colour alone. The object in the
// third case would throw if it were turned into a string.
it.each([
  [{ name: 'Ben', color: '#FFA07A' }, 'Ben', '#FFA07A'],
  [{ name: 'B'.repeat(5000), color: 'url(https://stranger.test)' }, 'B'.repeat(100), '#0066cc'],
  [{ name: { toString: 1 }, color: '#FFA07A' }, 'Anonymous', '#FFA07A'],
  [undefined, 'Anonymous', '#0066cc']
])('shows Ben’s caret with what holds of his name and colour: %j', async (user, name, color) => {
  const { benSays, caret, shown } = adasEditor()
  benSays({ user, cursor: { anchor: caret, head: caret } })
  await waitFor(() => expect(shown.querySelector('.collaboration-carets__label')).not.toBeNull())
  const { textContent, style } = shown.querySelector<HTMLElement>('.collaboration-carets__label')!
  expect([textContent, style.backgroundColor]).toEqual([name, color])
})
