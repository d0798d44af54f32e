/*
 * Checks when a space is put between the last word and the next key, in one real editor whose
 * content is replaced for each key. A case marks its caret with "|"; the bold "x" stands for what
 * the key writes, so the expected markup also shows that an added space stays outside the bold.
 */
import { Editor } from '@tiptap/core'
import { expect, it } from 'vitest'
import { noteSchemaExtensions } from '#packages/editor/schema/note-schema.ts'
import { leaveWord, standApart } from './next-word.ts'

it('puts a plain blank between two words, and nothing where a word goes on, begins or ends, or in a number that is copied from another window', () => {
  const note = new Editor({ element: document.body, extensions: noteSchemaExtensions })
  const next = (text: string, key: string) => {
    const [before, after] = text.split('|') as [string, string]
    note.commands.setContent(`<p>${before}${after}</p>`)
    note
      .chain()
      .setTextSelection(1 + before.length)
      .setBold()
      .run()
    standApart(note, key)
    note.commands.insertContent('x')
    return note.getHTML().replace(/ data-id="[^"]*"/g, '')
  }
  for (const text of ['Oslo|', 'Oslo,|', 'Oslo (Norway)|'])
    for (const key of ['p', '€', '(']) expect(next(text, key)).toBe(`<p>${text.slice(0, -1)} <strong>x</strong></p>`)
  for (const [text, key] of [
    ['Oslo|', 'Enter'],
    ['Oslo|', ','],
    ['Oslo |', 'p'],
    ['Os|lo', 'p'],
    ['dana@|', 'n'],
    ['|', 'p']
  ] as const)
    expect(next(text, key)).toBe(`<p>${text.replace('|', '<strong>x</strong>')}</p>`)

  // The order matters, since "page" is not overwritten by "window". After "window", "0" may
  // continue 4711 but "p" may not; after "page", "0" gets its space too.
  leaveWord(note, 'window')
  expect(['0', 'p'].map((key) => next('4711|', key))).toEqual(['<p>4711<strong>x</strong></p>', '<p>4711 <strong>x</strong></p>'])
  leaveWord(note)
  expect(next('4711|', '0')).toBe('<p>4711 <strong>x</strong></p>')
  note.destroy()
})
