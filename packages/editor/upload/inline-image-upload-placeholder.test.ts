/*
 * Plays one editor through adding, editing around, removing and deleting placeholders. Each step
 * builds on the positions that the one before it left.
 */
import { expect, it } from 'vitest'
import { testEditor } from '../document/test-editor.ts'
import { noteSchemaExtensions } from '../schema/note-schema.ts'
import { inlineImageUploadPlaceholder, inlineImageUploadPlaceholderKey } from './inline-image-upload-placeholder.ts'

it('follows the text outside the document, until it is removed or its place is deleted', () => {
  const editor = testEditor('<p data-id="p">abc</p>', [...noteSchemaExtensions, inlineImageUploadPlaceholder])
  const send = (meta: object) => editor.commands.setMeta(inlineImageUploadPlaceholderKey, meta)
  const shown = () => editor.view.dom.textContent.replaceAll('Uploading image…', '*')

  send({ type: 'add', id: 'twice', pos: 1 })
  send({ type: 'add', id: 'twice', pos: 4 })
  send({ type: 'add', id: 'once', pos: 2 })
  // The text goes in where a placeholder stands, which moves behind it: the places 1, 2 and 4
  // become 2, 3 and 5.
  editor.commands.insertContentAt(1, 'x')
  editor.view.dispatch(editor.state.tr.setNodeMarkup(0, null, { id: 'q' }))
  expect([shown(), editor.getText()]).toEqual(['x*a*bc*', 'xabc'])
  send({ type: 'remove', id: 'twice' })
  expect(shown()).toBe('xa*bc')
  // Place 3 lies inside the deleted range from 2 to 4, so its placeholder goes too.
  editor.commands.deleteRange({ from: 2, to: 4 })
  expect(shown()).toBe('xc')
})
