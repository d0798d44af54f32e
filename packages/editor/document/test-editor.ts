import { Editor } from '@tiptap/react'
import { onTestFinished } from 'vitest'
import { noteSchemaExtensions } from '../schema/note-schema.ts'

/** An editor for one test, by default with the schema of notes, its cursor at the first "|" of the HTML or its selection between two. */
export function testEditor(html: string, extensions = noteSchemaExtensions): Editor {
  const editor = new Editor({ extensions, content: html })
  onTestFinished(() => editor.destroy())

  const bars: number[] = []
  editor.state.doc.descendants(({ text = '' }, pos) => {
    for (const { index } of text.matchAll(/\|/g)) bars.push(pos + index - bars.length)
  })
  for (const bar of bars) editor.commands.deleteRange({ from: bar, to: bar + 1 })
  if (bars.length > 0) editor.commands.setTextSelection({ from: bars[0]!, to: bars.at(-1)! })
  return editor
}

/** Types as a person does, letter by letter, with "\n" for Enter. */
export function typeInto({ view }: Editor, text: string): void {
  for (const character of text) {
    const { from, to } = view.state.selection
    const insertion = () => view.state.tr.insertText(character, from, to)
    if (character === '\n') view.someProp('handleKeyDown', (handle) => handle(view, new KeyboardEvent('keydown', { key: 'Enter' })))
    else if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, character, insertion))) view.dispatch(insertion())
  }
}
