/*
 * Sets up a Tiptap editor whose content goes in and out as plain text. Key and paste events pass
 * through handlers that submit, hand files on or insert text, and each content change is reported
 * through the same conversion that submitting uses. A ref shared with the caller's popup decides
 * who gets Enter and Escape.
 */
import type { Editor, Extensions, TiptapEditorHTMLElement } from '@tiptap/core'
import { Placeholder } from '@tiptap/extensions'
import { Fragment, Slice } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import { useEditor } from '@tiptap/react'
import { StarterKit } from '@tiptap/starter-kit'
import { useCallback, useEffect, useRef } from 'react'
import { useLatestCallback } from '#packages/ui/index.ts'
import { plainTextNodes } from '../document/plain-text-nodes.ts'
import { editorToPlainText } from './editor-to-plain-text.ts'
import './plain-text.css'

export interface PlainTextEditorOptions {
  placeholder?: string
  extensions?: Extensions
  editable?: boolean
  autoFocus?: boolean
  editorClassName?: string
  editorTestId?: string
  onContentChange?: (text: string) => void
  convertToText?: (editor: Editor) => string
  /** Enter submits. Emptying the field is the caller's business. */
  onSubmit?: (text: string) => void
  onPasteFiles?: (files: File[]) => void
}

/**
 * Only the pieces named here are switched off. The rest of StarterKit stays, including hard breaks
 * and undo.
 */
const paragraphsOnly = StarterKit.configure({
  heading: false,
  bulletList: false,
  orderedList: false,
  listItem: false,
  codeBlock: false,
  horizontalRule: false,
  italic: false
})

const NO_WRITING_ASSISTANT = { 'data-gramm': 'false', 'data-gramm_editor': 'false', 'data-enable-grammarly': 'false' }

/** An editor for a short message. While a popup belongs to it, as `setPopoverVisible` tells, Enter and Escape are the popup's. */
export function usePlainTextEditor({
  placeholder = '',
  extensions = [],
  editable = true,
  autoFocus = false,
  editorClassName = 'editor-plain-text',
  editorTestId,
  onContentChange,
  convertToText = editorToPlainText,
  onSubmit,
  onPasteFiles
}: PlainTextEditorOptions = {}) {
  // A ref, not state: the key handler reads it at the moment of the key, and a change draws
  // nothing anew.
  const isPopoverVisible = useRef(false)
  const setPopoverVisible = useCallback((isVisible: boolean) => void (isPopoverVisible.current = isVisible), [])
  // Given as a function, so that a changed placeholder shows without building a new editor.
  const currentPlaceholder = useLatestCallback(() => placeholder)

  const handleKeyDown = useLatestCallback(({ dom }: EditorView, event: KeyboardEvent): boolean => {
    // True tells ProseMirror that the key is dealt with, so its own key bindings leave it alone.
    if (event.defaultPrevented) return true
    // Keeps Escape from elements around the field, such as a dialog that would close. The handler
    // still returns false, so the editor's plugins can act on the key.
    if (event.key === 'Escape' && isPopoverVisible.current) event.stopPropagation()
    // While an input method composes, Enter only confirms the word.
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing || isPopoverVisible.current || !onSubmit) return false
    event.preventDefault()
    // Tiptap stores the editor on its DOM element, which gives access to it here before the editor
    // constant below is set.
    const { editor } = dom as TiptapEditorHTMLElement
    if (editor) onSubmit(convertToText(editor))
    return true
  })

  const handlePaste = useLatestCallback(({ state, dispatch }: EditorView, { clipboardData }: ClipboardEvent): boolean => {
    const files = [...(clipboardData?.files ?? [])]
    // Files win over text in the same paste. Without onPasteFiles they are passed over and the
    // text is tried.
    if (files.length > 0 && onPasteFiles) {
      onPasteFiles(files)
      return true
    }
    // Only the plain text is read, so formatting copied along with it is dropped. With no text the
    // result is false and ProseMirror handles the paste.
    const text = clipboardData?.getData('text/plain')
    if (text) dispatch(state.tr.replaceSelection(new Slice(Fragment.from(plainTextNodes(text, state.schema)), 0, 0)).scrollIntoView())
    return Boolean(text)
  })

  const editor = useEditor({
    immediatelyRender: false,
    editable,
    extensions: [paragraphsOnly, Placeholder.configure({ placeholder: currentPlaceholder }), ...extensions],
    editorProps: {
      attributes: { class: editorClassName, ...(editorTestId && { 'data-testid': editorTestId }), ...NO_WRITING_ASSISTANT },
      handleKeyDown,
      handlePaste
    },
    onUpdate: ({ editor }) => onContentChange?.(convertToText(editor))
  })

  // The false keeps setEditable from emitting an update, which would call onContentChange although
  // no text has changed.
  useEffect(() => editor?.setEditable(editable, false), [editor, editable])
  useEffect(() => {
    if (autoFocus) editor?.commands.focus()
  }, [editor, autoFocus])

  return { editor, setPopoverVisible }
}
