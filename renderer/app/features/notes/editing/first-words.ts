import type { Editor, EditorEvents } from '@tiptap/core'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import { isEmptyLine, leaveLine } from './own-line.ts'

/**
 * An empty note has no place to choose: a colleague's first words come to stand where the user's caret is. Until the returned function is
 * called, the line is then theirs.
 */
export function leaveLineToFirstWords(editor: Editor): () => void {
  const leave = ({ transaction }: EditorEvents['update']) => {
    const { isChangeOrigin, isUndoRedoOperation } = transaction.getMeta(ySyncPluginKey) ?? {}
    const wasEmpty = transaction.before.childCount === 1 && isEmptyLine(transaction.before.firstChild)
    if (isChangeOrigin && !isUndoRedoOperation && wasEmpty) leaveLine(editor)
  }
  editor.on('update', leave)
  return () => void editor.off('update', leave)
}
