import type { DevtoolsSession } from './devtools-connection.ts'

/** Only the shell opens windows. Whatever a page or a shortcut opens ends here, before it has asked the network for anything. */
export class StrayWindows {
  readonly #strays = new Set<string>()

  constructor(browser: DevtoolsSession) {
    // Heard for the whole browser: a new tab's first request is on its way before the tab itself could be told anything.
    browser.on('Fetch.requestPaused', ({ requestId, frameId }) => {
      if (this.#strays.has(frameId)) browser.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      else browser.post('Fetch.continueRequest', { requestId })
    })
    browser.post('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  }

  /** Lets a held window go, and closes it. It may share its process with the page that opened it, which would stay held for good. */
  close(session: DevtoolsSession, targetId: string): void {
    this.#strays.add(targetId)
    const close = (): void => session.post('Target.closeTarget', { targetId })
    session.send('Runtime.runIfWaitingForDebugger').then(close, close)
  }
}
