import { useState } from 'react'

export type ToolbarViewId = 'main' | 'highlighter' | 'link'

/** Which view the toolbar shows. A window that is widened closes any but the main one. */
export function useToolbarView(isNarrow: boolean) {
  const [viewId, showView] = useState<ToolbarViewId>('main')
  if (!isNarrow && viewId !== 'main') showView('main')
  return { viewId, showView, showMainView: () => showView('main') }
}
