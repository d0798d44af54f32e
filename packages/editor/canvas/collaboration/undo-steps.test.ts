import { expect, it } from 'vitest'
import { Doc } from 'yjs'
import { testEditor, typeInto } from '../../document/test-editor.ts'
import { noteSchemaExtensions } from '../../schema/note-schema.ts'
import { noteBinding } from './note-binding.ts'

it('takes back all that was typed, also what an undo had brought back and a key has changed since, and brings back no more', () => {
  const editor = testEditor('', [...noteSchemaExtensions, noteBinding(new Doc())])
  typeInto(editor, 'hello world')
  editor.commands.selectAll()
  editor.commands.deleteSelection()
  editor.commands.undo()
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
