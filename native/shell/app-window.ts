import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { app, CancelableEvent } from './app.ts'
import { Browser } from './browser.ts'
import type { WindowSignal } from '../page-runtime/message-codec.ts'
import { Page } from './page.ts'
import type { BridgeScript } from './page-scripts.ts'
import { theme } from './theme.ts'
import { windowManager } from './window-manager.ts'

export interface WindowOptions {
  title: string
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  /** What fills the window until its page has drawn. */
  backgroundColors: { light: string; dark: string }
  bridge?: BridgeScript
}

export interface WindowEvents {
  /** The page has drawn for the first time. */
  'ready-to-show': []
  /** The user closes the window; preventing it keeps window and page. */
  close: [event: CancelableEvent]
  closed: []
  show: []
  hide: []
  focus: []
  blur: []
  'enter-full-screen': []
  'leave-full-screen': []
}

// Switches for test runs, such as a port for a browser-testing library. A build for users takes none.
const extraSwitches = app.isPackaged ? [] : (process.env.KIROA_BROWSER_SWITCHES ?? '').split(' ').filter(Boolean)

const browser = new Browser(() => join(app.getPath('userData'), 'browser'), extraSwitches)
const windows = new Set<AppWindow>()

/** A window of the app. It exists from its construction on; what needs the browser waits until that is there. */
export class AppWindow extends EventEmitter<WindowEvents> {
  readonly page: Page
  readonly #options: WindowOptions
  #token = ''
  #opening: Promise<void> | undefined
  #isDestroyed = false
  #isVisible = true
  #isFocused = false
  #isFullScreen = false

  constructor(options: WindowOptions) {
    super()
    this.#options = options
    this.page = new Page(options.bridge, () => this.#ensureOpen())
    this.page.on('signal', (state) => this.#noteSignal(state))
    this.page.once('first-paint', () => this.emit('ready-to-show'))
    this.page.on('close-request', () => this.close())
    this.page.on('detached', () => this.#pageLost())
    windows.add(this)
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed
  }

  get isVisible(): boolean {
    return this.#isVisible
  }

  get isFocused(): boolean {
    return this.#isFocused
  }

  get isFullScreen(): boolean {
    return this.#isFullScreen
  }

  show(): void {
    if (this.#isVisible) return
    this.#isVisible = true
    this.#arrange(() => windowManager.show(this.#token))
    this.emit('show')
  }

  hide(): void {
    if (!this.#isVisible) return
    this.#isVisible = false
    this.#arrange(() => windowManager.hide(this.#token))
    this.emit('hide')
  }

  /** Brings the window to the user, whether it was behind others or minimised. */
  focus(): void {
    this.#arrange(() => windowManager.activate(this.#token))
  }

  async isMinimized(): Promise<boolean> {
    return (await this.page.windowState()) === 'minimized'
  }

  restore(): void {
    this.#arrange(() => this.page.setWindowState('normal'))
  }

  setFullScreen(isOn: boolean): void {
    this.#arrange(() => this.page.setWindowState(isOn ? 'fullscreen' : 'normal'))
  }

  /** Asks to close, as the user would. */
  close(): void {
    const event = new CancelableEvent()
    this.emit('close', event)
    if (!event.defaultPrevented) this.destroy()
  }

  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    windows.delete(this)
    this.page.close()
    this.emit('closed')
    if (windows.size === 0) app.emit('window-all-closed')
  }

  #ensureOpen(): Promise<void> {
    this.#opening ??= this.#open().catch((error: unknown) => {
      this.#opening = undefined
      throw error
    })
    return this.#opening
  }

  async #open(): Promise<void> {
    const { width, height, minWidth, minHeight } = this.#options
    this.#token = `window-${randomUUID()}`
    const target = await browser.openWindow({
      token: this.#token,
      firstPage: firstPage(this.#options, this.#token),
      switches: [`--window-size=${width},${height}`]
    })
    await this.page.attach(target)
    if (minWidth !== undefined && minHeight !== undefined)
      this.#arrangeLater(() => windowManager.setMinimumSize(this.#token, minWidth, minHeight))
    if (!this.#isVisible) this.#arrangeLater(() => windowManager.hide(this.#token))
  }

  /** Moves the window about once it is open. */
  #arrange(action: () => Promise<void>): void {
    if (this.#opening) this.#arrangeLater(() => this.#opening!.then(action))
  }

  #arrangeLater(action: () => Promise<void>): void {
    action().catch((error: unknown) => !this.#isDestroyed && app.emit('problem', 'A window could not be arranged', error))
  }

  #noteSignal(signal: WindowSignal): void {
    if ('dark' in signal) theme.noteSystemTheme(signal.dark)
    else if ('focused' in signal) {
      this.#isFocused = signal.focused
      this.emit(signal.focused ? 'focus' : 'blur')
    } else {
      this.#isFullScreen = signal.fullscreen
      this.emit(signal.fullscreen ? 'enter-full-screen' : 'leave-full-screen')
    }
  }

  /** The browser closed the window by itself or ended. Unless the app agrees to the closing, the page is to be opened again. */
  #pageLost(): void {
    this.#opening = undefined
    if (this.#isDestroyed) return
    if (browser.isRunning) this.close()
    if (!this.#isDestroyed) this.page.emit('process-gone')
  }
}

export function allWindows(): readonly AppWindow[] {
  return [...windows]
}

app.beforeExit(async () => {
  await browser.close()
  windowManager.close()
})

/** An empty page in the app's colour, so that nothing flashes before the real one has drawn. */
function firstPage({ title, backgroundColors: { light, dark } }: WindowOptions, token: string): string {
  const colors =
    theme.source === 'system'
      ? `html{background:${light}}@media(prefers-color-scheme:dark){html{background:${dark}}}`
      : `html{background:${theme.isDark ? dark : light}}`
  return `data:text/html,${encodeURIComponent(`<!--${token}--><title>${title}</title><style>${colors}</style>`)}`
}
