import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { schemaHasMark } from '../../document/editor-abilities.ts'

/** One attribute of the text style at the selection, and whether the editor lets it be set. */
export function useTextStyleAttribute(editor: Editor | null, name: 'fontFamily' | 'fontSize') {
  const canSet = () => editor !== null && !editor.isDestroyed && editor.isEditable && schemaHasMark('textStyle', editor)
  const isVisible = useEditorState({ editor, selector: canSet }) ?? false
  const value: string | null = useEditorState({ editor, selector: () => (canSet() && editor?.getAttributes('textStyle')[name]) || null })
  return { isVisible, canSet: isVisible, value }
}
