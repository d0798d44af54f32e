import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { forkUtilityProcess } from '../utility-process/utility-process.ts'
import { app } from './app.ts'
import { BrowserFrame } from './browser-frame.ts'
import type { Page } from './page.ts'
import type { CoveredWindow } from './window-cover.ts'
import type { WindowFrame } from './window-frame.ts'
import type { X11Display } from './x11-display.ts'
import type { X11FloatingFrame } from './x11-floating-frame.ts'

/** As long as a display may be away that starts again. */
const DISPLAY_ABSENCE_MS = 3000
const RETRY_MS = 200

/** The way to the windows' frames: over X11 on Linux, elsewhere through the browser. */
class WindowManager {
  #display: Promise<X11Display> | undefined

  /** Gets ready for the first frame. Whoever asks for that hears of a failure. */
  prepare(): void {
    if (process.platform === 'linux') void this.#connect()
  }

  /** The frame of a window that opens in sight, as soon as it is there. */
  async frame(token: string, page: Page): Promise<WindowFrame> {
    if (process.platform !== 'linux') return new BrowserFrame(page)
    const [display, { X11Frame }] = await Promise.all([this.#connect(), import('./x11-frame.ts')])
    return new X11Frame(display, await display.appearance(token))
  }

  /**
   * Has a window that is about to open in sight show its own title and colour until its page has drawn, not the page's address and
   * the system's colour. A thread of its own is in time for that, while this one is busy with the app's start.
   */
  cover(page: Page, subject: CoveredWindow): void {
    if (process.platform !== 'linux') return
    const cover = new Worker(scriptPath('window-cover'), { workerData: subject })
    cover.on('error', (error) => app.emit('problem', 'A window could not be covered while its page was loading', error))
    cover.unref()
    page.once('first-paint', () => void cover.terminate())
  }

  /** Gets ready for a window that opens out of sight. It may open from then on; the answer gives its frame as soon as it is there. */
  async hiddenFrame(token: string, page: Page): Promise<() => Promise<WindowFrame>> {
    if (process.platform !== 'linux') return async () => new BrowserFrame(page)
    const [display, { X11Frame }, caught] = await Promise.all([this.#connect(), import('./x11-frame.ts'), lookOutFor(token)])
    return async () => new X11Frame(display, await caught())
  }

  /** The same for a floating window. */
  async floatingFrame(token: string, title: string): Promise<() => Promise<X11FloatingFrame>> {
    if (process.platform !== 'linux') throw new Error('There are floating windows on Linux only.')
    const [display, { X11FloatingFrame }, caught] = await Promise.all([
      this.#connect(),
      import('./x11-floating-frame.ts'),
      lookOutFor(token)
    ])
    return async () => await X11FloatingFrame.around(display, await caught(), title)
  }

  close(): void {
    const display = this.#display
    this.#display = undefined
    display?.then((open) => open.close()).catch(() => {})
  }

  /** Loads the X11 client late: it is nine times the size of the rest of the app's start. */
  #connect(): Promise<X11Display> {
    this.#display ??= import('./x11-display.ts').then(({ X11Display }) => X11Display.connect(() => void this.#regain()))
    this.#display.catch(() => (this.#display = undefined))
    return this.#display
  }

  /** A lost display that does not come back was the user's session: without a window, the app would go on listening after the log-out. */
  async #regain(): Promise<void> {
    // Closed here, and not lost.
    if (!this.#display) return
    this.#display = undefined
    for (const end = performance.now() + DISPLAY_ABSENCE_MS; performance.now() < end; await delay(RETRY_MS)) {
      if (await this.#connect().catch(() => undefined)) return
    }
    app.quit()
  }
}

function scriptPath(name: string): string {
  return join(app.getPath('resources'), 'shell', `${name}.js`)
}

/**
 * Has a process of its own catch a window that opens out of sight. That one has nothing else to do, so it is in time also when
 * this one is busy: else the window manager would show the window, and give it the keyboard while the user types.
 */
async function lookOutFor(token: string): Promise<() => Promise<number>> {
  const lookout = forkUtilityProcess(scriptPath('window-lookout'), [token], { serviceName: 'kiroa-window-lookout' })
  const ended = once(lookout, 'exit').then(() => Promise.reject(new Error('The window did not appear')))
  ended.catch(() => {})
  const nextWord = async (): Promise<unknown> => (await Promise.race([once(lookout, 'message'), ended]))[0]
  await nextWord()
  return async () => {
    const window = (await nextWord()) as number
    lookout.kill()
    return window
  }
}

export const windowManager = new WindowManager()
