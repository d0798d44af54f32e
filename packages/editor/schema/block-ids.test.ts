/*
 * Pastes 500 lines into a note of two blocks and checks the ids, the cursor and the number of
 * steps once the editor's plugins have appended their own transactions.
 */
import { Editor } from '@tiptap/core'
import { Slice } from '@tiptap/pm/model'
import { expect, it, onTestFinished } from 'vitest'
import { noteSchemaExtensions } from './note-schema.ts'

function stateWith(content: string) {
  const editor = new Editor({ extensions: noteSchemaExtensions, content })
  onTestFinished(() => editor.destroy())
  // With the two short paragraphs the content size is 14, so the cursor lands at 11, behind "Bel",
  // and the paste splits "Below".
  editor.commands.setTextSelection(editor.state.doc.content.size - 3)
  return editor.state
}

it.each([
  ['paragraphs', (lines: string[]) => lines.map((line) => `<p>${line}</p>`).join('')],
  ['one list', (lines: string[]) => `<ul>${lines.map((line) => `<li><p>${line}</p></li>`).join('')}</ul>`]
])('names the blocks of a long text in %s at once, and leaves the others their ids and the cursor its place', (_, htmlOf) => {
  const lines = Array.from({ length: 500 }, (_, index) => `Line ${index}`)
  const text = stateWith(htmlOf(lines)).doc
  const state = stateWith('<p data-id="one">Above</p><p data-id="two">Below</p>')
  // Each editor builds its own schema, and nodes of one do not fit the other, hence the way
  // through JSON.
  const pasted = Slice.fromJSON(state.schema, text.slice(0, text.content.size).toJSON())
  const { state: after, transactions } = state.applyTransaction(state.tr.replaceSelection(pasted))

  const ids: unknown[] = []
  after.doc.descendants(({ attrs }) => {
    if ('id' in attrs) ids.push(attrs.id)
  })
  expect(ids.length).toBeGreaterThan(500)
  expect([new Set(ids).size, ids.filter((id) => typeof id === 'string').length]).toEqual([ids.length, ids.length])
  expect(ids.slice(0, 2)).toEqual(['one', 'two'])
  expect(transactions.flatMap(({ steps }) => steps).length).toBeLessThan(5)
  // The first transaction is the paste itself; the appended one replaces the whole document and
  // has to restore this selection.
  expect(after.selection.toJSON()).toEqual(transactions[0]!.selection.toJSON())
})
