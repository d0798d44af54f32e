/*
 * Starts the try-out page. The theme and the `window.tryOut` controls are set up before the first
 * render, so both are ready by then.
 */
import '#packages/ui/styles/kit.css'
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { initializeDocumentTheme, Toaster } from '#packages/ui/index.ts'
import { tryOutControls } from './controls.ts'
import { TryOutPage } from './try-out-page.tsx'

initializeDocumentTheme()
window.tryOut = tryOutControls
createRoot(document.getElementById('page')!).render(
  <StrictMode>
    <TryOutPage />
    <Toaster />
  </StrictMode>
)
