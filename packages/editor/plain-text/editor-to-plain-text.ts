import type { Editor, JSONContent } from '@tiptap/core'

function textOf({ type, text = '', content = [] }: JSONContent): string {
  if (type === 'text') return text
  if (type === 'hardBreak') return '\n'
  return content.map(textOf).join('') + (type === 'paragraph' ? '\n' : '')
}

/** One line for each paragraph and hard break, without the blank ones at the end. */
export const editorToPlainText = (editor: Editor | null) => (editor ? textOf(editor.getJSON()).replace(/\n+$/, '') : '')
