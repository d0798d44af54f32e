import { setTimeout as delay } from 'node:timers/promises'
import type { CompositeExtension, RenderExtension, WindowAttributes } from 'x11'
import { fitted, type Rectangle, type Size } from '../geometry.ts'
import { HELPER_MARK } from '../window-token.ts'
import { answerOf, X11Display } from '../x11-display.ts'
import { iconPng, opaquePng } from './pictures.ts'

// From the core protocol and RENDER.
const VIEWABLE = 2
const Z_PIXMAP = 2
const ALL_PLANES = 0xffffffff
const WITH_SUBWINDOWS = 1

/** How long a program gets to draw what lay under other windows. */
const REDRAW_MS = 200
const MOST_ICON_WORDS = 1 << 19
const NOT_FOR_RECORDING = ['_NET_WM_WINDOW_TYPE_DOCK', '_NET_WM_WINDOW_TYPE_DESKTOP']

/** The part of a source that can be seen, or why there is none. */
export type SourceArea = Rectangle | 'hidden' | 'gone'

interface ListedWindow {
  window: number
  name: string
  appName: string | undefined
}

/** The windows of an X11 desktop and their pictures. Whatever it makes at the server ends with its connection. */
export class X11Windows {
  readonly #display: X11Display

  private constructor(display: X11Display) {
    this.#display = display
  }

  static async connect(): Promise<X11Windows> {
    return new X11Windows(await X11Display.connect(() => {}))
  }

  get root(): number {
    return this.#display.root
  }

  /** The foremost first, without panels, the desktop and the app's own small windows, which can be listed for a moment as they open. */
  async list(): Promise<ListedWindow[]> {
    const display = this.#display
    const leftOut = await Promise.all(NOT_FOR_RECORDING.map((name) => display.atom(name)))
    const describe = async (window: number): Promise<ListedWindow[]> => {
      if ((await display.numbers(window, '_NET_WM_WINDOW_TYPE')).some((type) => leftOut.includes(type))) return []
      const windowClass = String(await display.property(window, 'WM_CLASS'))
      if (windowClass.includes(HELPER_MARK)) return []
      const name = String(await display.property(window, '_NET_WM_NAME')) || (await display.property(window, 'WM_NAME')).toString('latin1')
      return [{ window, name, appName: windowClass.split('\0')[1] }]
    }
    const stack = await display.numbers(this.root, '_NET_CLIENT_LIST_STACKING')
    // A window may close while it is asked.
    return (await Promise.all(stack.reverse().map((window) => describe(window).catch(() => [])))).flat()
  }

  /** Has the server keep these windows' pictures apart, so that nothing that lies over them gets into one. */
  async uncover(windows: readonly number[]): Promise<void> {
    const composite = await answerOf<CompositeExtension>((done) => this.#display.client.require('composite', done))
    for (const window of windows) composite.RedirectWindow(window, composite.Redirect.Automatic)
    await delay(REDRAW_MS)
  }

  async areaOf(window: number): Promise<SourceArea> {
    try {
      const { mapState } = await this.#attributes(window)
      const { width, height } = await answerOf<Size>((done) => this.#display.client.GetGeometry(window, done))
      return mapState === VIEWABLE ? { x: 0, y: 0, width, height } : 'hidden'
    } catch {
      return 'gone'
    }
  }

  /** A part of a window, made small by the server. Nothing when the window has gone meanwhile. */
  async thumbnail(window: number, area: Rectangle, limit: Size): Promise<Buffer | undefined> {
    const { client } = this.#display
    const { width, height } = fitted(area, limit)
    const scale = area.width / width
    // Each new pixel is the mean of those that it stands for; picking one of them would make noise of any text.
    const side = Math.ceil(scale)
    try {
      const render = await answerOf<RenderExtension>((done) => client.require('render', done))
      const { visual } = await this.#attributes(window)
      const [source, pixmap, target] = [client.AllocID(), client.AllocID(), client.AllocID()]
      render.CreatePicture(source, window, render.findVisualFormat(visual), { subwindowMode: WITH_SUBWINDOWS })
      render.SetPictureTransform(source, [scale, 0, area.x, 0, scale, area.y, 0, 0, 1])
      render.SetPictureFilter(source, 'convolution', [side, side, ...Array<number>(side * side).fill(1 / (side * side))])
      client.CreatePixmap(pixmap, this.root, 24, width, height)
      render.CreatePicture(target, pixmap, render.rgb24)
      render.Composite(render.PictOp.Src, source, 0, target, 0, 0, 0, 0, 0, 0, width, height)
      const picture = answerOf<{ data: Buffer }>((done) => client.GetImage(Z_PIXMAP, pixmap, 0, 0, width, height, ALL_PLANES, done))
      // Without the window nothing was drawn, and the picture holds whatever stood in the server's memory.
      const [{ data }] = await Promise.all([picture, this.#attributes(window)])
      return opaquePng(data, { width, height })
    } catch {
      return undefined
    }
  }

  async icon(window: number): Promise<Buffer | undefined> {
    const icons = await this.#display.property(window, '_NET_WM_ICON', MOST_ICON_WORDS).catch(() => undefined)
    return icons && iconPng(icons)
  }

  close(): void {
    this.#display.close()
  }

  #attributes(window: number): Promise<WindowAttributes> {
    return answerOf((done) => this.#display.client.GetWindowAttributes(window, done))
  }
}
