import type { Editor } from '@tiptap/core'
import { useEffect, useReducer } from 'react'

/** A host whose summaries have changed sends this event to the editor's element. */
export const CONDITIONAL_SUMMARY_REFRESH_EVENT = 'conditionalSummaryFormatterUpdated'

export function useConditionalSummaryRefresh(editor: Editor): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0)

  useEffect(() => {
    if (editor.isDestroyed) return
    const listening = new AbortController()
    editor.view.dom.addEventListener(CONDITIONAL_SUMMARY_REFRESH_EVENT, () => redraw(), listening)
    return () => listening.abort()
  }, [editor])
}
