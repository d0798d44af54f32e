/*
 * Runs undo and redo in real editors bound to a Yjs document, first in one editor, then in three
 * that show the same document in turn. Both tests judge by the note's text alone. The steps are
 * handed on when an editor is destroyed, so each one has to go before the next is shown.
 */
import { expect, it } from 'vitest'
import { applyUpdate, Doc, encodeStateAsUpdate, type XmlElement, type XmlText } from 'yjs'
import { testEditor, typeInto } from '../../document/test-editor.ts'
import { noteSchemaExtensions } from '../../schema/note-schema.ts'
import { noteBinding } from './note-binding.ts'

it('takes back all that was typed, also what an undo had brought back and a key has changed since, and brings back no more', () => {
  const editor = testEditor('', [...noteSchemaExtensions, noteBinding(new Doc())])
  typeInto(editor, 'hello world')
  editor.commands.selectAll()
  editor.commands.deleteSelection()
  editor.commands.undo()
  // Positions count from 1 within the first block, so 10 to 12 is the "ld" of "hello world".
  editor.commands.deleteRange({ from: 10, to: 12 })
  expect(editor.getText()).toBe('hello wor')

  const texts = [0, 1].map(() => editor.commands.undo() && editor.getText())
  expect(texts).toEqual(['hello world', ''])
  // The view tells of the empty line that it now shows.
  editor.commands.setTextSelection(1)
  editor.commands.redo()
  expect(editor.getText()).toBe('hello world')
  editor.commands.redo()
  expect(editor.getText()).toBe('hello wor')
})

it('goes on with the steps of a note that is shown again, with the caret in its place and the words of others left alone', () => {
  const ydoc = new Doc()
  const show = () => testEditor('', [...noteSchemaExtensions, noteBinding(ydoc)])
  const first = show()
  typeInto(first, 'one two\nthree')
  first.commands.setTextSelection({ from: 4, to: 8 })
  first.commands.deleteSelection()
  first.destroy()

  const colleague = new Doc()
  applyUpdate(colleague, encodeStateAsUpdate(ydoc))
  const lastLine = colleague.getXmlFragment('default').get(1) as XmlElement
  ;(lastLine.get(0) as XmlText).insert(5, ' by Ben')
  // The origin is not the editor's own, so these words become no step here.
  applyUpdate(ydoc, encodeStateAsUpdate(colleague), 'room')

  const second = show()
  second.commands.undo()
  expect(second.getText()).toBe('one two\n\nthree by Ben')
  second.destroy()
  const third = show()
  third.commands.redo()
  expect(third.getText()).toBe('one\n\nthree by Ben')
  // The first undo brings " two" back. The second takes "three", a step of its own because it was
  // typed in another block.
  third.commands.undo()
  third.commands.undo()
  expect(third.getText()).toBe('one two\n\n by Ben')
})
