import { useState } from 'react'

export type ToolbarViewId = 'main' | 'highlighter' | 'link'

/** Which view the toolbar shows. A window that is widened closes any but the main one. */
export function useToolbarView(isNarrow: boolean) {
  const [viewId, setViewId] = useState<ToolbarViewId>('main')
  const isMainView = viewId === 'main'
  if (!isNarrow && !isMainView) setViewId('main')
  return { viewId, setViewId, isMainView, showView: setViewId, showMainView: () => setViewId('main') }
}
