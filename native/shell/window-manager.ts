import { once } from 'node:events'
import { join } from 'node:path'
import { forkUtilityProcess } from '../utility-process/utility-process.ts'
import { app } from './app.ts'
import { BrowserFrame } from './browser-frame.ts'
import type { Page } from './page.ts'
import type { WindowFrame } from './window-frame.ts'
import type { X11Display } from './x11-display.ts'
import type { X11FloatingFrame } from './x11-floating-frame.ts'

const COVER_LIMIT_MS = 10_000

/** The way to the windows' frames: over X11 on Linux, elsewhere through the browser. */
class WindowManager {
  #display: Promise<X11Display> | undefined

  /** Gets ready for the first frame. Whoever asks for that hears of a failure. */
  prepare(): void {
    if (process.platform === 'linux') void this.#connect()
  }

  /** The frame of a window that opens in sight, as soon as it is there. */
  async frame(token: string, page: Page, { title, color }: { title: string; color?: string }): Promise<WindowFrame> {
    if (process.platform !== 'linux') return new BrowserFrame(page)
    const [display, { X11Frame }] = await Promise.all([this.#connect(), import('./x11-frame.ts')])
    const window = await display.appearance(token, (made) => {
      if (!page.isLoading) return
      page.once('did-finish-load', display.hideAddress(made, title))
      if (color) uncoverOnceDrawn(page, display.cover(made, color))
    })
    return new X11Frame(display, window)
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
    this.#display?.then((display) => display.close()).catch(() => {})
  }

  /** Loads the X11 client late: it is nine times the size of the rest of the app's start. */
  #connect(): Promise<X11Display> {
    const forget = (): void => void (this.#display = undefined)
    this.#display ??= import('./x11-display.ts').then(({ X11Display }) => X11Display.connect(forget))
    this.#display.catch(forget)
    return this.#display
  }
}

/** A page that draws nothing may yet have something to say. */
function uncoverOnceDrawn(page: Page, uncover: () => void): void {
  const limit = setTimeout(done, COVER_LIMIT_MS).unref()
  page.once('first-paint', done)
  function done(): void {
    clearTimeout(limit)
    page.off('first-paint', done)
    uncover()
  }
}

/**
 * Has a process of its own catch a window that opens out of sight. That one has nothing else to do, so it is in time also when
 * this one is busy: else the window manager would show the window, and give it the keyboard while the user types.
 */
async function lookOutFor(token: string): Promise<() => Promise<number>> {
  const script = join(app.getPath('resources'), 'shell', 'window-lookout.js')
  const lookout = forkUtilityProcess(script, [token], { serviceName: 'kiroa-window-lookout' })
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
