import '#packages/ui/styles/kit.css'
import './floating-page.css'
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { initializeDocumentTheme, lockDarkTheme } from '#packages/ui/index.ts'

/** Draws a floating window's page. What opens beside the recording nub is dark in either theme. */
export function startPage(rootId: string, page: ReactNode, { isAlwaysDark = false } = {}): void {
  initializeDocumentTheme()
  if (isAlwaysDark) lockDarkTheme()
  createRoot(document.getElementById(rootId)!).render(page)
}
