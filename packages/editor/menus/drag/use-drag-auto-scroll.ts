/*
 * Keeps at most one auto-scroll run: starting does nothing while one is live, and stopping or
 * unmounting aborts it.
 */
import type { Editor } from '@tiptap/core'
import { useEffect, useRef } from 'react'
import { startAutoScroll } from './auto-scroll.ts'

export function useDragAutoScroll(editor: Editor | null) {
  const run = useRef<AbortController>(null)
  useEffect(() => () => run.current?.abort(), [])

  return {
    start() {
      // Before the first run the comparison sees undefined, which also lets it start.
      if (editor && run.current?.signal.aborted !== false) run.current = startAutoScroll(editor.view.dom)
    },
    stop: () => run.current?.abort()
  }
}
