import type { Editor } from '@tiptap/core'
import { useEffect } from 'react'
import { useElementRect } from './use-element-rect.ts'
import { useVisualViewport } from './use-visual-viewport.ts'

/** Scrolls the cursor out from under a toolbar at the bottom when the viewport shrinks. Answers the body's rectangle. */
export function useCursorVisibility({ editor, overlayHeight = 0 }: { editor: Editor | null; overlayHeight?: number }) {
  const { height } = useVisualViewport()
  const body = useElementRect()

  useEffect(() => {
    if (!editor || editor.isDestroyed || !editor.view.hasFocus() || height === 0 || height >= body.height) return
    const { top } = editor.view.coordsAtPos(editor.state.selection.from)
    if (height - top >= overlayHeight) return
    window.scrollTo({ top: Math.max(0, scrollY + top - Math.max(height / 2, overlayHeight)), behavior: 'smooth' })
  }, [editor, overlayHeight, height, body.height])

  return body
}
