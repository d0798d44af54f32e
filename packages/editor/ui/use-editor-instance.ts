import type { Editor } from '@tiptap/core'
import { useCurrentEditor, useEditorState } from '@tiptap/react'

/** The editor given, else that of the editor context. The component does not draw again when the editor's state changes. */
export function useContextEditor(given?: Editor | null): Editor | null {
  const { editor } = useCurrentEditor()
  return given ?? editor
}

/** The same with the editor's state. The component draws again at every key, so prefer `useEditorState` with a narrow selector. */
export function useEditorInstance(given?: Editor | null) {
  const editor = useContextEditor(given)
  const editorState = useEditorState({ editor, selector: () => editor?.state, equalityFn: Object.is }) ?? undefined
  return { editor, editorState, canCommand: editor?.can.bind(editor) }
}
