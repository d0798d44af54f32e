/*
 * Follows three pictures from the file field into the document, with one removed on the way. The
 * fake upload stays pending until the test finishes it by name, so the test chooses the order in
 * which files are stored.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { Editor, EditorContent } from '@tiptap/react'
import { afterEach, expect, it, onTestFinished } from 'vitest'
import { noteSchemaExtensions } from '../schema/note-schema.ts'
import { imageUploadWithView } from './image-upload-with-view.ts'

afterEach(cleanup)

it('inserts the pictures that are still listed when the last one is stored, and leaves the caret alone', async () => {
  const finish = new Map<string, () => void>()
  const block = imageUploadWithView.configure({
    upload: ({ name }) => new Promise((resolve) => finish.set(name, () => resolve(`https://a.test/${name}`)))
  })
  const editor = new Editor({
    extensions: noteSchemaExtensions.map((extension) => (extension.name === block.name ? block : extension)),
    content: '<p>typing</p><div data-type="image-upload"></div><p>end</p>'
  })
  onTestFinished(() => editor.destroy())
  render(<EditorContent editor={editor} />)

  const files = ['a.png', 'b.final.png', 'c.png'].map((name) => new File(['x'], name, { type: 'image/png' }))
  fireEvent.change(await screen.findByLabelText('Upload image'), { target: { files } })
  await act(async () => finish.get('a.png')!())
  // `a.png` is already stored here, so removing it must also take back a finished upload. Its
  // button is the first one.
  fireEvent.click(screen.getAllByRole('button', { name: 'Remove file' })[0]!)
  await act(async () => {
    editor.commands.setTextSelection(3)
    // `c` finishes before `b`, yet the pictures are expected in the order of the files.
    finish.get('c.png')!()
    finish.get('b.final.png')!()
  })

  expect(editor.state.doc.children.map(({ attrs, textContent }) => attrs.alt ?? textContent)).toEqual(['typing', 'b.final', 'c', 'end'])
  // Position 3 lies inside the word `typing`, before the block, so the replacement must not move
  // it.
  expect(editor.state.selection.from).toBe(3)
})
