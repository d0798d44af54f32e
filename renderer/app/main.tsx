/*
 * Starts the page: it sets up schemas, theme, error reporting and analytics, then renders `App`
 * into the root element and reports that it is ready. The set-up calls stand before the render, so
 * components find them done.
 */
import { createRoot } from 'react-dom/client'
import { config as configureSchemas } from 'zod/v4/core'
import { reportEvent } from '#packages/openapi-client/index.ts'
import '#packages/ui/styles/kit.css'
import { initializeDocumentTheme } from '#packages/ui/index.ts'
import { initPostHog } from './base/analytics/analytics.ts'
import { detach } from './base/error-reporting/detach.ts'
import { initSentry } from './base/error-reporting/error-reporting.ts'
import { setRecordedMeetingCheck } from './features/chat-state/meeting-chat-agent.ts'
import { flushAllLocalNoteDraftSaves } from './features/notes/drafts/draft-registry.ts'
import { isNativeCaptureActiveFor } from './features/recording/state/native-capture.ts'
import './window/start-up/app.css'
import { App } from './window/start-up/app.tsx'

// The page may not compile code. The schemas would try it all the same, and monitoring would report that as an error.
configureSchemas({ jitless: true })
initializeDocumentTheme()
initSentry()
initPostHog()
setRecordedMeetingCheck(isNativeCaptureActiveFor)
// The page does not wait for the promise; this only starts the saves before it goes.
addEventListener('beforeunload', () => detach(flushAllLocalNoteDraftSaves(), 'save the note drafts'))

createRoot(document.getElementById('root')!).render(<App />)

requestAnimationFrame(() => {
  // A mark's `startTime` counts from the start of the page load, so a mark at 812.4 is reported as
  // 812 ms.
  const { startTime } = performance.mark('app-ready')
  reportEvent('app', 'ready', { duration_ms: Math.round(startTime) })
  window.desktopBridge.reportAppReady()
})
