import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import { app } from './app.ts'
import type { PageTarget } from './browser.ts'
import type { DevtoolsSession } from './devtools-connection.ts'
import {
  decodeMessage,
  encodeMessage,
  type BytesText,
  type MainMessage,
  type PageMessage,
  type WindowSignal
} from '../page-runtime/message-codec.ts'
import { pageChannels } from './page-channels.ts'
import { bridgeSource, RECEIVER, WAY_OUT, type BridgeScript } from './page-scripts.ts'
import { schemes } from './schemes.ts'
import { theme } from './theme.ts'

/** What the app's own pages may use without asking. */
const PERMISSIONS = [
  'clipboard-read',
  'clipboard-write',
  'local-network-access',
  'loopback-network',
  'captured-surface-control',
  'display-capture'
]

const base64: BytesText = {
  toText: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  fromText: (text) => Buffer.from(text, 'base64')
}

export interface PageEvents {
  /** The first picture of a newly loaded document is on the screen. */
  'first-paint': []
  'did-finish-load': []
  /** A new document replaces the old one; its subscriptions are gone. */
  'did-start-document': []
  /** The page's process ended; the window is empty until something is loaded again. */
  'process-gone': []
  /** The page asked for a new window or for another place than the app; both are refused. */
  'window-open': [url: string]
  'close-request': []
  /** The browser closed the page without asking. */
  detached: []
  signal: [state: WindowSignal]
}

/** The document in a window: what is loaded, and the messages between it and the main process. */
export class Page extends EventEmitter<PageEvents> {
  readonly #bridge: BridgeScript | undefined
  readonly #open: () => Promise<void>
  #session: DevtoolsSession | undefined
  #frameId = ''
  #home = ''
  /** The execution contexts of the app's own documents in the main frame: the only places a message is accepted from. */
  readonly #documents = new Map<number, string[]>()
  #currentDocument: number | undefined
  #pendingNavigation: string | undefined
  #awaitsFirstPaint = false
  #isLoading = false

  constructor(bridge: BridgeScript | undefined, open: () => Promise<void>) {
    super()
    this.#bridge = bridge
    this.#open = open
    theme.on('updated', this.#applyTheme)
  }

  get isLoading(): boolean {
    return this.#isLoading
  }

  /** True while a document of the app is there to hear messages. */
  get isAlive(): boolean {
    return this.#currentDocument !== undefined
  }

  /** Loads one of the app's pages; rejects when it cannot be loaded. */
  async load(url: string): Promise<void> {
    this.#home = url
    await this.#open()
    const session = this.#session
    if (!session) throw new Error('The window is gone')
    this.#isLoading = true
    const loaded = new Promise<void>((resolve) => this.once('did-finish-load', resolve))
    const { errorText } = await session.send('Page.navigate', { url })
    if (errorText) throw new Error(`${url} could not be loaded: ${errorText}`)
    await loaded
  }

  async reload(ignoreCache = false): Promise<void> {
    this.#pendingNavigation = this.#home
    await this.#session?.send('Page.reload', { ignoreCache })
  }

  /** Posts an event to the page. Without a page to hear it, it is dropped. */
  send(channel: string, ...values: unknown[]): void {
    this.#post({ kind: 'event', channel, values }, this.#currentDocument)
  }

  /** Takes over the page of a newly opened browser window. */
  async attach({ id, session }: PageTarget): Promise<void> {
    this.#session = session
    this.#frameId = id
    this.#documents.clear()
    this.#listen(session)
    const origin = new URL(this.#home).origin
    for (const name of PERMISSIONS) session.post('Browser.setPermission', { permission: { name }, setting: 'granted', origin })
    session.post('Inspector.enable')
    session.post('Runtime.enable')
    session.post('Runtime.addBinding', { name: WAY_OUT })
    session.post('Page.addScriptToEvaluateOnNewDocument', { source: bridgeSource(this.#bridge, origin) })
    session.post('Page.setLifecycleEventsEnabled', { enabled: true })
    session.post('Fetch.enable', { patterns: [{ urlPattern: schemes.urlPattern }, { urlPattern: '*', resourceType: 'Document' }] })
    this.#applyTheme()
    await session.send('Page.enable')
  }

  /** Closes the browser's window without asking the page. */
  close(): void {
    theme.off('updated', this.#applyTheme)
    this.#session?.post('Target.closeTarget', { targetId: this.#frameId })
    this.#forget()
  }

  async windowState(): Promise<Protocol.Browser.WindowState | undefined> {
    return (await this.#session?.send('Browser.getWindowForTarget'))?.bounds.windowState
  }

  async setWindowState(windowState: Protocol.Browser.WindowState): Promise<void> {
    const window = await this.#session?.send('Browser.getWindowForTarget')
    if (window) await this.#session?.send('Browser.setWindowBounds', { windowId: window.windowId, bounds: { windowState } })
  }

  #listen(session: DevtoolsSession): void {
    session.on('Runtime.executionContextCreated', ({ context }) => this.#contextCreated(context))
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#contextDestroyed(executionContextId))
    session.on('Runtime.executionContextsCleared', () => {
      this.#documents.clear()
      this.#currentDocument = undefined
    })
    session.on('Runtime.bindingCalled', ({ executionContextId, payload }) => this.#receive(executionContextId, payload))
    session.on('Page.frameRequestedNavigation', ({ frameId, url }) => this.#navigationStarted(frameId, url))
    session.on('Page.frameStartedNavigating', ({ frameId, url }) => this.#navigationStarted(frameId, url))
    session.on('Page.javascriptDialogOpening', ({ type }) => type === 'beforeunload' && this.#answerUnload(session))
    session.on('Page.frameNavigated', ({ frame }) => frame.id === this.#frameId && this.#documentChanged(session, frame.url))
    session.on('Page.loadEventFired', () => this.#loaded(session))
    session.on('Page.lifecycleEvent', ({ frameId, name }) => name === 'firstPaint' && frameId === this.#frameId && this.#painted())
    session.on('Page.windowOpen', ({ url }) => this.emit('window-open', url))
    session.on('Fetch.requestPaused', (request) => void this.#answerRequest(session, request))
    session.on('Inspector.targetCrashed', () => {
      this.#forgetDocuments()
      this.emit('process-gone')
    })
    session.on('Target.detachedFromTarget', () => {
      if (this.#session !== session) return
      this.#forget()
      this.emit('detached')
    })
  }

  #forget(): void {
    this.#session = undefined
    this.#forgetDocuments()
  }

  #forgetDocuments(): void {
    this.#documents.clear()
    this.#currentDocument = undefined
  }

  readonly #applyTheme = (): void => {
    const value = theme.source === 'system' ? '' : theme.source
    this.#session?.post('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }

  #isOwn(url: string): boolean {
    return URL.canParse(url) && URL.canParse(this.#home) && new URL(url).origin === new URL(this.#home).origin
  }

  #contextCreated({ id, origin, auxData }: Protocol.Runtime.ExecutionContextDescription): void {
    if (auxData?.isDefault !== true || auxData.frameId !== this.#frameId || !this.#isOwn(origin)) return
    this.#documents.set(id, [])
    this.#currentDocument = id
    this.#awaitsFirstPaint = true
    this.emit('did-start-document')
  }

  #contextDestroyed(id: number): void {
    this.#documents.delete(id)
    if (this.#currentDocument === id) this.#currentDocument = undefined
  }

  #navigationStarted(frameId: string, url: string): void {
    if (frameId === this.#frameId) this.#pendingNavigation = url
  }

  /** Every unload asks first: a way to another page of the app is free, any other is refused, and the rest is a wish to close the window. */
  #answerUnload(session: DevtoolsSession): void {
    const destination = this.#pendingNavigation
    this.#pendingNavigation = undefined
    const accept = destination !== undefined && this.#isOwn(destination)
    session.post('Page.handleJavaScriptDialog', { accept })
    if (accept) return
    if (destination === undefined) this.emit('close-request')
    else this.emit('window-open', destination)
  }

  #documentChanged(session: DevtoolsSession, url: string): void {
    this.#pendingNavigation = undefined
    // The window's first, empty page is not one of ours either, and is left at once.
    if (this.#isOwn(url) || url.startsWith('data:')) return
    app.emit('problem', 'A foreign page took the place of the app and was sent away')
    session.post('Page.navigate', { url: this.#home })
  }

  #loaded(session: DevtoolsSession): void {
    if (!this.isAlive) return
    // Without a gesture in the page, the browser would close its window unasked.
    session.post('Runtime.evaluate', { expression: '0', userGesture: true })
    this.#isLoading = false
    this.#painted()
    this.emit('did-finish-load')
  }

  #painted(): void {
    if (!this.#awaitsFirstPaint) return
    this.#awaitsFirstPaint = false
    this.emit('first-paint')
  }

  async #answerRequest(session: DevtoolsSession, paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, request, resourceType, frameId } = paused
    if (resourceType === 'Document' && frameId === this.#frameId && !this.#isOwn(request.url)) {
      session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      this.emit('window-open', request.url)
      return
    }
    try {
      const answer = await schemes.answer(request.url, request.method, request.headers)
      if (!answer) return session.post('Fetch.continueRequest', { requestId })
      const body = Buffer.from(await answer.arrayBuffer()).toString('base64')
      const responseHeaders = [...answer.headers].map(([name, value]) => ({ name, value }))
      session.post('Fetch.fulfillRequest', { requestId, responseCode: answer.status, responseHeaders, body })
    } catch (error) {
      app.emit('problem', `A page's request for ${new URL(request.url).pathname} failed`, error)
      session.post('Fetch.failRequest', { requestId, errorReason: 'Failed' })
    }
  }

  #receive(document: number, slice: string): void {
    const slices = this.#documents.get(document)
    if (!slices) return
    slices.push(slice.slice(1))
    if (slice.startsWith('+')) return
    const text = slices.length === 1 ? slices[0]! : slices.join('')
    slices.length = 0
    this.#dispatch(document, decodeMessage(text, base64) as PageMessage)
  }

  #dispatch(document: number, message: PageMessage): void {
    if (message.kind === 'window') this.emit('signal', message.state)
    else if (this.#bridge?.mayUse(message.channel) !== true)
      app.emit('problem', `A page used ${message.channel}, which is not a channel of its window`)
    else if (message.kind === 'invoke') void this.#answer(document, message)
    else pageChannels.post({ page: this }, message.channel, message.values)
  }

  async #answer(document: number, { id, channel, values }: PageMessage & { kind: 'invoke' }): Promise<void> {
    try {
      this.#post({ kind: 'answer', id, value: await pageChannels.invoke({ page: this }, channel, values) }, document)
    } catch (error) {
      this.#post({ kind: 'failure', id, message: `Error invoking remote method '${channel}': ${String(error)}` }, document)
    }
  }

  #post(message: MainMessage, document: number | undefined): void {
    if (document === undefined) return
    this.#session?.post('Runtime.callFunctionOn', {
      executionContextId: document,
      functionDeclaration: `text => globalThis[${JSON.stringify(RECEIVER)}](text)`,
      arguments: [{ value: encodeMessage(message, base64) }],
      silent: true
    })
  }
}
