/*
 * Replaces all lines of a bound note and counts the calls of `descendants` on the whole document,
 * for two lengths of note. Equal counts mean that the work of looking up ids is not repeated for
 * each line.
 */
import { Editor } from '@tiptap/core'
import { Node } from '@tiptap/pm/model'
import { expect, it, vi } from 'vitest'
import { Doc } from 'yjs'
import { noteSchemaExtensions } from '../../schema/note-schema.ts'
import { noteBinding } from './note-binding.ts'

/** How often the whole note is gone through while one text takes the place of another. */
function looksAtNote(lines: number): number {
  const editor = new Editor({ extensions: [...noteSchemaExtensions, noteBinding(new Doc())] })
  const paste = (word: string) => editor.chain().selectAll().insertContent(`<p>${word}</p>`.repeat(lines)).run()
  paste('old')
  // Spied on only now, so that the first paste does not count.
  const look = vi.spyOn(Node.prototype, 'descendants')
  paste('new')
  const looks = look.mock.contexts.filter((node) => (node as Node).type.name === 'doc').length
  look.mockRestore()
  expect(editor.getText()).toContain('new')
  editor.destroy()
  return looks
}

it('needs no more looks at the note to replace a long text than a short one', () => {
  expect(looksAtNote(600)).toBe(looksAtNote(300))
})
