import { EventEmitter } from 'node:events'
import { IN_SIGHT, type SolidPart } from '../page-runtime/message-codec.ts'
import { browser, firstPage } from './app-window.ts'
import { scaled, type Rectangle } from './geometry.ts'
import { Page } from './page.ts'
import type { BridgeScript } from './page-scripts.ts'
import { screens } from './screens.ts'
import { shapeRows } from './shape-rows.ts'
import { windowManager } from './window-manager.ts'
import { windowToken } from './window-token.ts'
import type { X11FloatingFrame } from './x11-floating-frame.ts'

const LEVELS = { floating: 0, 'screen-saver': 1000 }
const NEVER_SEEN = { light: '#ffffff', dark: '#262626' }

export interface FloatingWindowOptions {
  title: string
  bounds: Rectangle
  bridge: BridgeScript
}

const visibleWindows = new Set<FloatingWindow>()

/**
 * A small window without a frame, over all others and on every workspace, out of the taskbar, that never takes the keyboard.
 * Of its page only the elements marked `data-solid` are there: beside them, clicks reach what lies beneath. It opens out of sight
 * with the first page that is loaded, and closes when that page crashes.
 */
export class FloatingWindow extends EventEmitter<{ move: []; closed: [] }> {
  readonly page: Page
  readonly #title: string
  #opening: Promise<void> | undefined
  #frame: X11FloatingFrame | undefined
  #bounds: Rectangle
  #level = LEVELS.floating
  #isDestroyed = false

  constructor({ title, bounds, bridge }: FloatingWindowOptions) {
    super()
    this.#title = title
    this.#bounds = bounds
    this.page = new Page(bridge, () => (this.#opening ??= this.#open()))
    this.page.on('signal', (signal) => 'solidParts' in signal && this.#cutTo(signal.solidParts))
    this.page.on('did-finish-load', () => this.page.send(IN_SIGHT, this.isVisible))
    for (const end of ['process-gone', 'detached', 'close-request'] as const) this.page.on(end, () => this.destroy())
  }

  get isDestroyed(): boolean {
    return this.#isDestroyed
  }

  get isVisible(): boolean {
    return visibleWindows.has(this)
  }

  get bounds(): Rectangle {
    return this.#bounds
  }

  /** Moves or resizes the window at once; what is left out stays as it is. */
  setBounds(change: Partial<Rectangle>): void {
    const before = this.#bounds
    const { x, y, width, height } = (this.#bounds = { ...before, ...change })
    const hasMoved = x !== before.x || y !== before.y
    if (hasMoved || width !== before.width || height !== before.height) this.#place()
    if (hasMoved) this.emit('move')
  }

  showInactive(): void {
    if (this.#isDestroyed || this.isVisible) return
    visibleWindows.add(this)
    this.page.send(IN_SIGHT, true)
    this.moveToTop()
    this.#frame?.show()
  }

  hide(): void {
    if (!visibleWindows.delete(this)) return
    this.#frame?.hide()
    this.page.send(IN_SIGHT, false)
  }

  /** Among the app's floating windows, one of a higher level stays over the others. */
  setAlwaysOnTop(level: keyof typeof LEVELS, relativeLevel = 0): void {
    this.#level = LEVELS[level] + relativeLevel
  }

  moveToTop(): void {
    const higher = [...visibleWindows].filter((window) => window.#level > this.#level).sort((a, b) => a.#level - b.#level)
    for (const window of [this, ...higher]) window.#frame?.raise()
  }

  destroy(): void {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    visibleWindows.delete(this)
    this.#release()
    this.emit('closed')
  }

  async #open(): Promise<void> {
    const token = windowToken(true)
    const [catchFrame] = await Promise.all([windowManager.floatingFrame(token, this.#title), screens.ready()])
    if (this.#isDestroyed) throw new Error('The window is closed.')
    const request = { token, firstPage: firstPage({ title: this.#title, backgroundColors: NEVER_SEEN }, token), switches: [] }
    const caught = catchFrame().then((frame) => (this.#frame = frame))
    const attached = browser.openWindow(request).then((target) => this.page.attach(target))
    try {
      await Promise.all([attached, caught])
      if (this.#isDestroyed) throw new Error('The window was closed before it had opened.')
    } catch (error) {
      // The other half may yet come, or be waited for in vain for long.
      void Promise.allSettled([attached, caught]).then(() => this.#release())
      throw error
    }
    this.#place()
    this.#cutTo([])
    if (this.isVisible) this.#frame?.show()
  }

  #place(): void {
    this.#frame?.place(scaled(this.#bounds, screens.primary.scaleFactor))
  }

  #cutTo(parts: readonly SolidPart[]): void {
    this.#frame?.cutTo(parts.flatMap((part) => shapeRows(part, screens.primary.scaleFactor)))
  }

  #release(): void {
    this.#frame?.destroy()
    this.#frame = undefined
    this.page.close()
  }
}
