import type { Editor } from '@tiptap/core'
import { useEffect, useRef } from 'react'
import type { CollaborationProvider } from './collaboration/collaboration-provider.ts'

/** Puts the caret into a note that has synced empty, once, and never takes the focus from somewhere else. */
export function useAutoFocusOnEmpty(editor: Editor, provider: CollaborationProvider, isEnabled: boolean): void {
  const focusedEditor = useRef<Editor>(null)

  useEffect(() => {
    if (!isEnabled) {
      focusedEditor.current = null
      return
    }

    function attempt(isSynced: boolean) {
      if (!isSynced || focusedEditor.current === editor || editor.isDestroyed || !editor.isEmpty || !editor.isEditable) return
      const focused = document.activeElement
      if (focused && focused !== document.body && !editor.view.dom.contains(focused)) return
      // The command waits for the next frame, and a key typed until then would be lost.
      editor.view.focus()
      editor.commands.focus('end')
      focusedEditor.current = editor
    }

    if (provider.synced) return attempt(true)
    provider.on('sync', attempt)
    return () => void provider.off('sync', attempt)
  }, [editor, provider, isEnabled])
}
