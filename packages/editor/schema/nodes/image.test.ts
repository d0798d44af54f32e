/*
 * Types a Markdown picture letter by letter into different surroundings and checks that the words
 * after it land in a paragraph directly behind the image.
 */
import { Editor } from '@tiptap/core'
import { expect, it } from 'vitest'
import { noteSchemaExtensions } from '../note-schema.ts'

it.each(['<p></p>', '<p>there</p>', '<ul><li><p></p></li></ul>', '<p></p><hr>'])(
  'keeps a picture that is typed as Markdown, and the text goes on below it: %s',
  (content) => {
    const editor = new Editor({ extensions: noteSchemaExtensions, content })
    const { view } = editor
    for (const character of 'Look ![Plan](https://example.com/a.png)More') {
      const { from, to } = view.state.selection
      const insertion = () => view.state.tr.insertText(character, from, to)
      // Input rules answer through this handler. If one does, it has already changed the document,
      // and inserting the character too would double it.
      if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, character, insertion))) view.dispatch(insertion())
    }
    expect(editor.getHTML()).toMatch(/<img [^>]*><p[^>]*>More/)
    editor.destroy()
  }
)
