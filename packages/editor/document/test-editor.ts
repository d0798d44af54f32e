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
