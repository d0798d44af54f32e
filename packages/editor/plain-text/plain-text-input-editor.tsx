/*
 * Draws the editor from usePlainTextEditor and, once it exists, the caller's suggestion menu
 * beside it. The menu gets setPopoverVisible to claim Enter and Escape while it is open.
 */
import type { Editor } from '@tiptap/core'
import { EditorContent } from '@tiptap/react'
import { useEffect, useImperativeHandle, type ReactNode, type Ref } from 'react'
import { usePlainTextEditor, type PlainTextEditorOptions } from './use-plain-text-editor.ts'

export interface PlainTextInputEditorProps extends PlainTextEditorOptions {
  className?: string
  renderSuggestionMenu?: (editor: Editor, setPopoverVisible: (isVisible: boolean) => void) => ReactNode
  /** Raising this number puts the focus into the field again. */
  forceFocusId?: number
  ref?: Ref<Editor | null>
}

/** A field for a short message, which Enter submits. */
export function PlainTextInputEditor({ className, renderSuggestionMenu, forceFocusId = 0, ref, ...options }: PlainTextInputEditorProps) {
  const { editor, setPopoverVisible } = usePlainTextEditor(options)
  // The ref holds the editor itself, and null until it has been created.
  useImperativeHandle<Editor | null, Editor | null>(ref, () => editor, [editor])
  useEffect(() => {
    // Also runs when the editor arrives, so a number raised before then is not lost. Zero asks for
    // no focus.
    if (forceFocusId > 0) editor?.commands.focus()
  }, [editor, forceFocusId])

  return (
    <div className={className}>
      <EditorContent editor={editor} />
      {editor && renderSuggestionMenu?.(editor, setPopoverVisible)}
    </div>
  )
}
