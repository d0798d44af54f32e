import type { DevtoolsConnection, DevtoolsSession } from './devtools-connection.ts'
import { frameSource } from './page-scripts.ts'

/** Keeps the browser's menus and shortcuts out of a page's sandboxed frames. Each has a process of its own, which the page's scripts do not reach. */
export function guardFrames(connection: DevtoolsConnection, page: DevtoolsSession): void {
  page.on('Target.attachedToTarget', ({ sessionId }) => {
    const frame = connection.session(sessionId)
    frame.post('Page.enable')
    frame.post('Page.addScriptToEvaluateOnNewDocument', { source: frameSource(), runImmediately: true })
    frame.post('Runtime.runIfWaitingForDebugger')
  })
  page.on('Target.detachedFromTarget', ({ sessionId }) => sessionId !== page.id && connection.endSession(sessionId))
  page.post('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'iframe' }] })
}
