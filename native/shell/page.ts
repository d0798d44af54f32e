import { EventEmitter } from 'node:events'
import type { Protocol } from 'devtools-protocol'
import type { WindowSignal } from '../page-runtime/message-codec.ts'
import { app } from './app.ts'
import type { PageTarget } from './browser.ts'
import type { DevtoolsSession } from './devtools-connection.ts'
import { PageMessages } from './page-messages.ts'
import { bridgeSource, WAY_OUT, type BridgeScript } from './page-scripts.ts'
import { readAnswer } from './read-answer.ts'
import { schemes } from './schemes.ts'
import { theme } from './theme.ts'

/** What the app's own pages may use without asking. */
const PERMISSIONS = ['clipboard-read', 'clipboard-write', 'local-network-access', 'loopback-network']

export interface PageEvents {
  /** The first picture of a newly loaded document is on the screen. */
  'first-paint': []
  'did-finish-load': []
  /** A new document replaces the old one; its subscriptions are gone. A change of the address behind "#" is no new document. */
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

/** Enough for whoever holds Escape down. */
const MOST_STOPS = 100

/** A load that waits for its document, which the browser names by a loader. */
interface AwaitedDocument {
  loader: string
  /** Tells whether it has loaded, or was stopped before. */
  resolve(isLoaded: boolean): void
  reject(error: Error): void
}

/** The document in a window: what is loaded, and the messages between it and the main process. */
export class Page extends EventEmitter<PageEvents> {
  readonly #bridge: BridgeScript | undefined
  readonly #open: () => Promise<void>
  readonly #messages: PageMessages
  #session: DevtoolsSession | undefined
  /** Settles once every new document has the bridge before its own scripts. */
  #bridged: Promise<unknown> = Promise.resolve()
  #browserSession: DevtoolsSession | undefined
  #closeWindow: (() => void) | undefined
  #frameId = ''
  /** The address that was loaded last; no other document may stand in the window. */
  #home = ''
  #load: { url: string; done: Promise<void> } | undefined
  #awaitedDocument: AwaitedDocument | undefined
  #loadedDocument = ''
  /** Whether the browser is at rest, with a document that has loaded or was stopped. */
  #isAtRest = false
  #hasEmptyPageBehind = true
  /** Where a navigation that has begun leads. */
  #destination: string | undefined
  #awaitsFirstPaint = false
  #isLoading = false

  constructor(bridge: BridgeScript | undefined, open: () => Promise<void>) {
    super()
    this.#bridge = bridge
    this.#open = open
    this.#messages = new PageMessages({
      source: { page: this },
      bridge,
      onSignal: (state) => this.emit('signal', state),
      onLink: (url) => this.#refuse(url)
    })
    theme.on('updated', this.#applyTheme)
  }

  /** True from the call of `load`, or from the start of a reload, until the document has loaded or cannot be loaded. */
  get isLoading(): boolean {
    return this.#isLoading
  }

  /** True while the browser has a window for the page. */
  get isOpen(): boolean {
    return this.#session !== undefined
  }

  /** True while a document of the app is there to hear messages. */
  get isAlive(): boolean {
    return this.#messages.hasDocument
  }

  /** Loads one of the app's pages; rejects when it cannot be loaded. A load that a later one overtakes ends as that one does. */
  async load(url: string): Promise<void> {
    this.#home = url
    this.#isLoading = true
    // The browser refuses to begin again what it is about already.
    if (this.#load?.url !== url) this.#load = { url, done: this.#navigate(url) }
    for (let load = this.#load; ; load = this.#load) {
      try {
        await load.done
        if (this.#load === load) this.#load = undefined
        return
      } catch (error) {
        if (this.#load === load) this.#load = undefined
        if (this.#load) continue
        this.#isLoading = false
        throw error
      }
    }
  }

  /** Loads the document again, at the place where the user is in it. */
  async reload({ ignoreCache }: { ignoreCache: boolean }): Promise<void> {
    this.#destination = this.#home
    await this.#session?.send('Page.reload', { ignoreCache })
  }

  /** As if the user had pressed it; `commands` are what editing does unless the page prevents it. */
  async pressKey(key: Omit<Protocol.Input.DispatchKeyEventRequest, 'type'>): Promise<void> {
    // Only a key with a native code goes on to the browser, which does the zooming.
    await this.#session?.send('Input.dispatchKeyEvent', { ...key, type: 'rawKeyDown', nativeVirtualKeyCode: key.windowsVirtualKeyCode })
    await this.#session?.send('Input.dispatchKeyEvent', { ...key, type: 'keyUp', commands: [] })
  }

  async toggleDeveloperTools(): Promise<void> {
    const tools = (await this.#browserSession?.send('Target.getDevToolsTarget', { targetId: this.#frameId }))?.targetId
    if (tools) await this.#browserSession?.send('Target.closeTarget', { targetId: tools })
    else await this.#browserSession?.send('Target.openDevTools', { targetId: this.#frameId })
  }

  /** Has the page do what it does before it is left, such as keeping the last words of a note. Settles when its messages are here. */
  async prepareToLeave(): Promise<void> {
    if (!this.isAlive) return
    await this.#session?.send('Runtime.evaluate', { expression: `dispatchEvent(new Event('beforeunload', { cancelable: true }))` })
  }

  /** Posts an event to the page. Without a page to hear it, it is dropped. */
  send(channel: string, ...values: unknown[]): void {
    this.#messages.sendEvent(channel, values)
  }

  /**
   * Takes over the page of a newly opened browser window. The browser may still be starting a process for that window's first,
   * empty page. Nobody waits for it: the app's own page takes its place, and gets its script files once the bridge is there.
   * Only a script that stands in the document itself could run before that.
   */
  attach({ id, session, browserSession, close }: PageTarget): void {
    this.#session = session
    this.#browserSession = browserSession
    this.#frameId = id
    this.#closeWindow = close
    this.#hasEmptyPageBehind = true
    this.#listen(session)
    const origin = new URL(this.#home).origin
    // When a session that has granted something ends, the browser takes all permissions back, from the other windows too.
    for (const name of PERMISSIONS) browserSession.post('Browser.setPermission', { permission: { name }, setting: 'granted', origin })
    session.post('Inspector.enable')
    session.post('Runtime.enable')
    // Nobody reads them here, and for the first one the browser would parse all of the page's script again, before its first picture.
    session.post('Runtime.setMaxCallStackSizeToCapture', { size: 0 })
    session.post('Runtime.addBinding', { name: WAY_OUT })
    this.#applyTheme()
    session.post('Page.enable')
    session.post('Page.setLifecycleEventsEnabled', { enabled: true })
    // Last: where the empty page answers this and goes, the app's page gets the bridge only if all the above holds by then.
    const bridge = { source: bridgeSource(this.#bridge, origin), runImmediately: true }
    this.#bridged = session.send('Page.addScriptToEvaluateOnNewDocument', bridge).catch(() => {})
    const ownFiles = { urlPattern: schemes.urlPattern }
    session.post('Fetch.enable', { patterns: [ownFiles, { resourceType: 'Document' }, { resourceType: 'Script' }] })
  }

  /** Closes the browser's window without asking the page. */
  close(): void {
    theme.off('updated', this.#applyTheme)
    this.#closeWindow?.()
    this.#forget()
  }

  /** The height that the document would like to have. */
  async contentHeight(): Promise<number | undefined> {
    return (await this.#session?.send('Page.getLayoutMetrics'))?.cssContentSize.height
  }

  /** The browser's window around the page: its place, its size and whether it is minimised. */
  async windowBounds(): Promise<Protocol.Browser.Bounds | undefined> {
    return (await this.#session?.send('Browser.getWindowForTarget'))?.bounds
  }

  async setWindowBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    const window = await this.#session?.send('Browser.getWindowForTarget')
    if (window) await this.#session?.send('Browser.setWindowBounds', { windowId: window.windowId, bounds })
  }

  async bringToFront(): Promise<void> {
    await this.#session?.send('Page.bringToFront')
  }

  async #navigate(url: string): Promise<void> {
    await this.#open()
    this.#giveUpLoad('another one was begun')
    // At a press of Escape the browser stops loading, and the user would be left with an empty window.
    for (let stops = 0; !(await this.#loadUnlessStopped(url)); stops++)
      if (this.#load?.url !== url || stops === MOST_STOPS) throw new Error(`${url} could not be loaded: it was stopped`)
  }

  async #loadUnlessStopped(url: string): Promise<boolean> {
    const session = this.#session
    if (!session) throw new Error('The window is gone.')
    this.#destination = url
    const { errorText, loaderId } = await session.send('Page.navigate', { url })
    if (errorText === 'net::ERR_ABORTED') return false
    // After a failure the browser shows a page of its own, which would get in the way of the next load.
    const isLoaded = !loaderId || (await this.#untilLoaded(loaderId))
    if (errorText) throw new Error(`${url} could not be loaded: ${errorText}`)
    // Without a loader, only the part of the address behind "#" is new.
    if (!loaderId) this.#isLoading = false
    return isLoaded
  }

  #untilLoaded(loader: string): Promise<boolean> {
    return new Promise((resolve, reject) => {
      if (loader === this.#loadedDocument || this.#isAtRest) resolve(loader === this.#loadedDocument)
      else this.#awaitedDocument = { loader, resolve, reject }
    })
  }

  #giveUpLoad(reason: string): void {
    this.#awaitedDocument?.reject(new Error(`The page was not loaded: ${reason}.`))
    this.#awaitedDocument = undefined
  }

  #listen(session: DevtoolsSession): void {
    session.on('Runtime.executionContextCreated', ({ context }) => this.#contextCreated(session, context))
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => this.#messages.removeDocument(executionContextId))
    session.on('Runtime.executionContextsCleared', () => this.#messages.removeAllDocuments())
    session.on('Runtime.bindingCalled', ({ executionContextId, payload }) => this.#messages.receive(executionContextId, payload))
    session.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (disposition === 'currentTab') this.#navigationStarted(frameId, url)
      else if (disposition !== 'download') this.#refuse(url)
    })
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (!/samedocument/i.test(navigationType)) this.#navigationStarted(frameId, url)
    })
    session.on('Page.frameStartedLoading', ({ frameId }) => frameId === this.#frameId && (this.#isAtRest = false))
    session.on('Page.frameStoppedLoading', ({ frameId }) => frameId === this.#frameId && this.#cameToRest())
    session.on('Page.javascriptDialogOpening', ({ type }) => type === 'beforeunload' && this.#answerUnload(session))
    session.on('Page.frameNavigated', ({ frame }) => frame.id === this.#frameId && this.#documentChanged(session, frame))
    session.on('Page.lifecycleEvent', ({ frameId, name, loaderId }) => {
      if (frameId !== this.#frameId) return
      if (name === 'firstContentfulPaint') this.#painted()
      if (name === 'load') this.#loaded(session, loaderId)
    })
    session.on('Page.windowOpen', ({ url }) => this.#refuse(url))
    session.on('Fetch.requestPaused', (request) => void this.#answerRequest(session, request))
    session.on('Inspector.targetCrashed', () => this.#processGone())
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      // The end of one of its frames is told here too.
      if (this.#session !== session || sessionId !== session.id) return
      this.#forget()
      this.emit('detached')
    })
  }

  #forget(): void {
    this.#session = undefined
    this.#closeWindow = undefined
    this.#documentLost('its window was closed')
  }

  #processGone(): void {
    this.#documentLost('its process ended')
    this.emit('process-gone')
  }

  #documentLost(reason: string): void {
    this.#messages.removeAllDocuments()
    this.#load = undefined
    this.#giveUpLoad(reason)
  }

  readonly #applyTheme = (): void => {
    const value = theme.source === 'system' ? '' : theme.source
    this.#session?.post('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }

  #isOnOwnOrigin(url: string): boolean {
    return URL.canParse(url) && URL.canParse(this.#home) && new URL(url).origin === new URL(this.#home).origin
  }

  /** The app's origin has more than its page: pictures, what a link without a scheme is taken to mean, and whatever a script makes. */
  #isOwnPage(url: string): boolean {
    return this.#isOnOwnOrigin(url) && new URL(url).pathname === new URL(this.#home).pathname
  }

  /** An address on the app's origin means nothing to any other program. */
  #refuse(url: string): void {
    if (this.#isOnOwnOrigin(url)) app.emit('problem', 'A link that leads nowhere was not followed')
    else this.emit('window-open', url)
  }

  #contextCreated(session: DevtoolsSession, { id, origin, auxData }: Protocol.Runtime.ExecutionContextDescription): void {
    if (auxData?.isDefault !== true || auxData.frameId !== this.#frameId || !this.#isOnOwnOrigin(origin)) return
    this.#messages.addDocument(session, id)
    this.#awaitsFirstPaint = true
    this.#isLoading = true
    this.emit('did-start-document')
  }

  #navigationStarted(frameId: string, url: string): void {
    if (frameId === this.#frameId) this.#destination = url
  }

  /** Every unload asks first: the way to the app's page is free, any other is refused, and the rest is a wish to close the window. */
  #answerUnload(session: DevtoolsSession): void {
    const destination = this.#destination
    this.#destination = undefined
    const accept = destination !== undefined && this.#isOwnPage(destination)
    session.post('Page.handleJavaScriptDialog', { accept })
    if (accept) return
    if (destination === undefined) this.emit('close-request')
    else this.#refuse(destination)
  }

  #documentChanged(session: DevtoolsSession, { url, unreachableUrl }: Protocol.Page.Frame): void {
    this.#destination = undefined
    // The window's first, empty page is not one of ours either, and is left at once. An error page stands for one of ours.
    if (this.#isOwnPage(url) || url.startsWith('data:') || unreachableUrl) return
    app.emit('problem', 'A foreign page took the place of the app and was sent away')
    session.post('Page.navigate', { url: this.#home })
  }

  #cameToRest(): void {
    this.#isAtRest = true
    this.#destination = undefined
    this.#awaitedDocument?.resolve(false)
  }

  #loaded(session: DevtoolsSession, loader: string): void {
    this.#loadedDocument = loader
    if (this.#awaitedDocument?.loader === loader) this.#awaitedDocument.resolve(true)
    if (!this.isAlive) return
    // Without a gesture in the page, the browser would close its window unasked.
    session.post('Runtime.evaluate', { expression: '0', userGesture: true })
    // Nobody is to go back to the empty page that the window began with.
    if (this.#hasEmptyPageBehind) session.post('Page.resetNavigationHistory')
    this.#hasEmptyPageBehind = false
    this.#isLoading = false
    this.emit('did-finish-load')
  }

  #painted(): void {
    if (!this.#awaitsFirstPaint) return
    this.#awaitsFirstPaint = false
    this.emit('first-paint')
  }

  async #answerRequest(session: DevtoolsSession, paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, request, resourceType, frameId } = paused
    if (resourceType === 'Document' && frameId === this.#frameId && !this.#isOwnPage(request.url)) {
      session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      this.#refuse(request.url)
      return
    }
    if (resourceType !== 'Document') await this.#bridged
    try {
      const answer = await schemes.answer(request.url, request.method, request.headers)
      if (!answer) return session.post('Fetch.continueRequest', { requestId })
      const { body, headers } = await readAnswer(answer)
      const responseHeaders = [...headers].map(([name, value]) => ({ name, value }))
      session.post('Fetch.fulfillRequest', { requestId, responseCode: answer.status, responseHeaders, body: body.toString('base64') })
    } catch (error) {
      app.emit('problem', `A page's request for ${new URL(request.url).pathname} failed`, error)
      session.post('Fetch.failRequest', { requestId, errorReason: 'Failed' })
    }
  }
}
