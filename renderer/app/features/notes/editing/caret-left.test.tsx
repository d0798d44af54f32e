/*
 * Checks that a reopened note puts the caret back on the line its user left. Unmounting the first
 * editor stores the block's id and offset under the note's name; mounting a second one under that
 * name looks the block up again. One test does this with bare editors, the other with the whole
 * editor of a draft.
 */
import { render } from '@testing-library/react'
import { Editor } from '@tiptap/core'
import { EditorContext } from '@tiptap/react'
import { expect, it } from 'vitest'
import { noteSchemaExtensions } from '#packages/editor/schema/note-schema.ts'
import { createLocalNoteDraft } from '../drafts/open-draft.ts'
import { pass, setUpNotesWorld } from '../testing/notes-world.ts'
import { SignedIn } from '../testing/signed-in.tsx'
import { NoteOffer } from './editor-controls.ts'
import { LocalFirstNoteEditor } from './local-first-note-editor.tsx'
import { typeInto } from './type-ahead.ts'

setUpNotesWorld()

it('returns to the line that was left, though a colleague has written above and below it', () => {
  const open = (...lines: string[]) => {
    // Each paragraph's text doubles as its id, so "Dates:" is the same block in both editors,
    // wherever it stands.
    const content = lines.map((line) => ({ type: 'paragraph', attrs: { id: line }, content: [{ type: 'text', text: line }] }))
    return new Editor({ element: document.body, extensions: noteSchemaExtensions, content: { type: 'doc', content } })
  }
  const offer = (editor: Editor) =>
    render(<NoteOffer noteOf="sixth" />, { wrapper: (props) => <EditorContext value={{ editor }} {...props} /> })
  const first = open('Dates:')
  const { unmount: leaveFirst } = offer(first)
  first.commands.setTextSelection(7)
  first.view.dom.dispatchEvent(new Event('mousedown'))
  // Has to come before destroy, because the cleanup still reads the selection from the editor.
  leaveFirst()
  first.destroy()

  typeInto('sixth')
  const second = open('Prices', 'Dates:', 'Shifts')
  const { unmount: leave } = offer(second)
  // "Prices" takes positions 0 to 8, so the caret is back at 8 + 1 + 6 = 15, right behind
  // "Dates:".
  second.commands.insertContent(' March')
  expect(second.getText({ blockSeparator: '|' })).toBe('Prices|Dates: March|Shifts')
  expect(document.activeElement).toBe(second.view.dom)
  leave()
  second.destroy()
})

it('returns to a line that an input method has written, which has no id yet', async () => {
  const draft = createLocalNoteDraft('acme', 'ann', 'eighth')
  const open = async () => {
    const { unmount } = render(<LocalFirstNoteEditor draft={draft} />, { wrapper: SignedIn })
    await pass(500)
    const dom = document.querySelector<HTMLElement & { editor: Editor }>('.ProseMirror')!
    return { unmount, dom, note: dom.editor }
  }
  const { unmount, dom, note } = await open()
  dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Process' }))
  note.view.dispatch(note.state.tr.insertText('日本').setMeta('composition', 1))
  unmount()
  const { selection } = (await open()).note.state
  // Both characters count as one each, so offset 2 is the end of the line.
  expect([selection.$head.parent.textContent, selection.$head.parentOffset]).toEqual(['日本', 2])
})
