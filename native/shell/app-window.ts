import { EventEmitter } from 'node:events'
import type { WindowSignal } from '../page-runtime/message-codec.ts'
import { app, CancelableEvent } from './app.ts'
import { Browser } from './browser.ts'
import type { Rectangle, Size } from './geometry.ts'
import { Page } from './page.ts'
import type { BridgeScript } from './page-scripts.ts'
import { schemes } from './schemes.ts'
import { theme } from './theme.ts'
import type { SizeLimits, WindowFrame } from './window-frame.ts'
import { windowManager } from './window-manager.ts'
import { windowToken } from './window-token.ts'

export interface WindowOptions {
  title: string
  width: number
  height: number
  minWidth?: number
  minHeight?: number
  /** What fills the window until its page has drawn. */
  backgroundColors: { light: string; dark: string }
  bridge?: BridgeScript
  /** A dialog has a fixed size and no place in the taskbar, and the app ends without asking for it. It opens out of sight. */
  isDialog?: boolean
  /** The window that a dialog stands over. */
  parent?: AppWindow
}

export interface WindowEvents {
  /** The page has drawn for the first time. */
  'ready-to-show': []
  /** The user closes the window; preventing it keeps window and page. */
  close: [event: CancelableEvent]
  closed: []
  focus: []
  /** Another window has the keyboard, also because this one was minimised. */
  blur: []
  show: []
  hide: []
  'enter-full-screen': []
  'leave-full-screen': []
}

// Switches for test runs, such as a port for a browser-testing library. A build for users takes none.
const extraSwitches = app.isPackaged ? [] : (process.env.KIROA_BROWSER_SWITCHES ?? '').split(' ').filter(Boolean)

export const browser = new Browser(extraSwitches)
/** The windows that the user works in, dialogs left out. */
const windows = new Set<AppWindow>()
export const windowEvents = new EventEmitter<{ created: [window: AppWindow] }>()

export function allWindows(): AppWindow[] {
  return [...windows]
}

/** The window that has the keyboard. */
export function focusedWindow(): AppWindow | undefined {
  return allWindows().find((window) => window.isFocused)
}

/**
 * A window of the app. It exists from its construction on; what needs the browser waits until that is there. One that is hidden
 * before its first page is loaded opens out of sight.
 */
export class AppWindow extends EventEmitter<WindowEvents> {
  readonly page: Page
  readonly #options: WindowOptions
  #opening: Promise<void> | undefined
  #frame: Promise<WindowFrame> | undefined
  /** Changes of the frame come one after the other, in the order in which they were asked for. */
  #arranged: Promise<unknown> = Promise.resolve()
  #isDestroyed = false
  #isVisible: boolean
  #isFocused = false
  #isInSight = true
  #isFullScreen = false

  constructor(options: WindowOptions) {
    super()
    this.#options = options
    this.#isVisible = !options.isDialog
    this.page = new Page(options.bridge, () => this.#ensureOpen())
    this.page.on('signal', (state) => this.#noteSignal(state))
    this.page.once('first-paint', () => this.emit('ready-to-show'))
    this.page.on('close-request', () => this.close())
    this.page.on('detached', () => this.#pageLost())
    if (options.isDialog) return
    windows.add(this)
    windowEvents.emit('created', this)
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed
  }

  /** False while it is hidden; a minimised window still counts. */
  get isVisible(): boolean {
    return this.#isVisible
  }

  get isFocused(): boolean {
    return this.#isFocused
  }

  get isFullScreen(): boolean {
    return this.#isFullScreen
  }

  /** Whether nobody can see it: it is hidden or minimised. */
  get isOutOfSight(): boolean {
    return !this.#isVisible || !this.#isInSight
  }

  /** Whether no other window lies over any of it, whoever has the keyboard. False where that cannot be told. */
  async isUncovered(): Promise<boolean> {
    const isUncovered = await this.#frame?.then((frame) => frame.isUncovered()).catch(() => false)
    return !this.isOutOfSight && isUncovered === true
  }

  show(): void {
    if (this.#isVisible) return
    this.#isVisible = true
    // A page that was out of sight has given the keyboard back to its window, and the user may type as soon as that is there.
    this.#arrange(async (frame) => {
      await Promise.all([this.page.bringToFront(), frame.show(this.#options.backgroundColors[theme.isDark ? 'dark' : 'light'])])
    })
    this.emit('show')
  }

  hide(): void {
    if (!this.#isVisible) return
    this.#isVisible = false
    this.#arrange((frame) => frame.hide())
    this.emit('hide')
  }

  /** Brings the window to the user, whether it was behind others or minimised. */
  focus(): void {
    this.#arrange(async (frame) => {
      await frame.activate()
      await this.page.bringToFront()
    })
  }

  /** The taskbar button asks for attention until it is told to stop. */
  flash(isOn: boolean): void {
    this.#arrange((frame) => frame.flash(isOn))
  }

  async isMinimized(): Promise<boolean> {
    return (await this.page.windowBounds())?.windowState === 'minimized'
  }

  minimize(): void {
    // From now on nobody looks at it, whatever its page believes.
    if (this.#isFocused) this.#noteSignal({ focused: false })
    this.#arrange(async () => {
      await this.#leaveFullScreen()
      await this.page.setWindowBounds({ windowState: 'minimized' })
    })
  }

  restore(): void {
    this.#arrange(() => this.page.setWindowBounds({ windowState: 'normal' }))
  }

  /** Nothing while the window is not open. */
  async getBounds(): Promise<Rectangle | undefined> {
    const bounds = await this.page.windowBounds()
    return bounds && { x: bounds.left ?? 0, y: bounds.top ?? 0, width: bounds.width ?? 0, height: bounds.height ?? 0 }
  }

  /** Moves or resizes the window; what is left out stays as it is. */
  setBounds({ x: left, y: top, width, height }: Partial<Rectangle>): void {
    this.#arrange(async (frame) => {
      if (this.#options.isDialog && width && height) await frame.setSizeLimits(fixedSize({ width, height }))
      await this.page.setWindowBounds({ left, top, width, height })
    })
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
    const wasLast = windows.delete(this) && windows.size === 0
    this.page.close()
    this.emit('closed')
    if (wasLast) app.emit('window-all-closed')
  }

  /** Settles when the browser has opened the window, or could not; at once while nothing is loaded that would open it. */
  async whenOpen(): Promise<void> {
    await this.#opening?.catch(() => {})
  }

  #ensureOpen(): Promise<void> {
    if (this.#opening) return this.#opening
    const opening = this.#open()
    this.#opening = opening
    opening.catch(() => {
      if (this.#opening === opening) this.#opening = undefined
    })
    return opening
  }

  async #open(): Promise<void> {
    const token = windowToken(this.#options.isDialog === true)
    // Only a window that opens out of sight has to be caught as it appears: for any other, loading what this takes would hold up
    // the browser's start.
    const lookout = this.#isVisible ? undefined : windowManager.hiddenFrame(token, this.page)
    const attached = lookout ? lookout.then(() => this.#attachPage(token)) : this.#attachPage(token)
    this.#frame = lookout ? lookout.then((caught) => caught()) : this.#frameInSight(token, attached)
    this.#frame.catch(() => {})
    this.#afterwards((frame) => this.#arrangeFirst(frame))
    await attached
  }

  async #frameInSight(token: string, attached: Promise<void>): Promise<WindowFrame> {
    const { title, backgroundColors } = this.#options
    // What the system has chosen, the browser's own colours follow.
    const color = theme.source === 'system' ? undefined : backgroundColors[theme.source]
    windowManager.cover(this.page, { token, title, color })
    const [frame] = await Promise.all([windowManager.frame(token, this.page), attached])
    return frame
  }

  async #attachPage(token: string): Promise<void> {
    if (this.#isDestroyed) throw new Error('The window is closed.')
    const { width, height } = this.#options
    const isFirst = !browser.isRunning
    const opening = browser.openWindow({
      token,
      firstPage: firstPage(this.#options, token),
      switches: [`--window-size=${width},${height}`]
    })
    // The browser takes a moment to start: time to load what the window needs first.
    schemes.prepare()
    windowManager.prepare()
    this.page.attach(await opening)
    if (this.#isDestroyed) {
      this.page.close()
      throw new Error('The window was closed before it had opened.')
    }
    // The browser gives every later window the size of its first one.
    if (!isFirst) await this.page.setWindowBounds({ width, height })
  }

  /** Gives a newly opened window what it was made with. */
  async #arrangeFirst(frame: WindowFrame): Promise<void> {
    const { isDialog, parent, width, height, minWidth = 0, minHeight = 0 } = this.#options
    if (isDialog) await frame.makeDialog(parent && (await parent.#frame))
    await frame.setSizeLimits(isDialog ? fixedSize({ width, height }) : { min: { width: minWidth, height: minHeight } })
  }

  /** Changes an open window; one that is still opening is changed after that. */
  #arrange(action: (frame: WindowFrame) => Promise<unknown>): void {
    const opening = this.#opening
    if (!opening) return
    this.#afterwards(async (frame) => {
      await opening
      await action(frame)
    })
  }

  #afterwards(action: (frame: WindowFrame) => Promise<unknown>): void {
    const frame = this.#frame
    this.#arranged = this.#arranged
      .then(async () => frame && action(await frame))
      .catch((error: unknown) => {
        // Whoever loads the page hears of a window that does not open.
        if (this.page.isOpen) app.emit('problem', 'A window could not be arranged', error)
      })
  }

  #noteSignal(signal: WindowSignal): void {
    if ('dark' in signal) theme.noteSystemTheme(signal.dark)
    else if ('inSight' in signal) {
      // A page that was minimised has given the keyboard back to its window, too.
      if (signal.inSight && !this.#isInSight) this.#arrange(async (frame) => (await frame.isBroughtUp()) && this.page.bringToFront())
      this.#isInSight = signal.inSight
    } else if ('focused' in signal) {
      if (signal.focused && !focusedWindow()) app.emit('did-become-active')
      this.#isFocused = signal.focused
      this.emit(signal.focused ? 'focus' : 'blur')
      if (signal.focused) app.emit('window-focus')
    } else if ('reducedMotion' in signal) theme.prefersReducedMotion = signal.reducedMotion
    else if ('leavesFullScreen' in signal) this.#arrange(() => this.#leaveFullScreen())
    else if ('fullscreen' in signal) {
      this.#isFullScreen = signal.fullscreen
      this.emit(signal.fullscreen ? 'enter-full-screen' : 'leave-full-screen')
    }
  }

  /** A window that has left it already may be maximised, and stays so. */
  async #leaveFullScreen(): Promise<void> {
    if ((await this.page.windowBounds())?.windowState === 'fullscreen') await this.page.setWindowBounds({ windowState: 'normal' })
  }

  /** The browser closed the window by itself or ended. Unless the app agrees to the closing, the page is to be opened again. */
  #pageLost(): void {
    this.#opening = undefined
    this.#frame = undefined
    if (this.#isDestroyed) return
    if (this.#isFocused) this.#noteSignal({ focused: false })
    if (!browser.hasFailed) this.close()
    if (!this.#isDestroyed) this.page.emit('process-gone')
  }
}

app.beforeExit(async () => {
  await browser.close()
  windowManager.close()
})

function fixedSize(size: Size): SizeLimits {
  return { min: size, max: size }
}

/** An empty page in the app's colour, so that nothing flashes before the real one has drawn. */
export function firstPage(
  { title, backgroundColors: { light, dark } }: Pick<WindowOptions, 'title' | 'backgroundColors'>,
  token: string
): string {
  const colors =
    theme.source === 'system'
      ? `html{background:${light}}@media(prefers-color-scheme:dark){html{background:${dark}}}`
      : `html{background:${theme.isDark ? dark : light}}`
  return `data:text/html,${encodeURIComponent(`<!--${token}--><title>${title}</title><style>${colors}</style>`)}`
}
