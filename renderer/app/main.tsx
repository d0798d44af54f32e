import { createRoot } from 'react-dom/client'
import { reportEvent } from '#packages/openapi-client/index.ts'
import '#packages/ui/styles/kit.css'
import { initializeDocumentTheme } from '#packages/ui/index.ts'
import { initPostHog } from './analytics/analytics.ts'
import { detach } from './error-reporting/detach.ts'
import { initSentry } from './error-reporting/error-reporting.ts'
import { flushAllLocalNoteDraftSaves } from './notes/local-note-drafts.ts'
import './start-up/app.css'
import { App } from './start-up/app.tsx'

initializeDocumentTheme()
initSentry()
initPostHog()
addEventListener('beforeunload', () => detach(flushAllLocalNoteDraftSaves(), 'save the note drafts'))

createRoot(document.getElementById('root')!).render(<App />)

requestAnimationFrame(() => {
  const { startTime } = performance.mark('app-ready')
  reportEvent('app', 'ready', { duration_ms: Math.round(startTime) })
  window.desktopBridge.reportAppReady()
})
