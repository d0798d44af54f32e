import type { ShapeExtension } from 'x11'
import type { Rectangle } from './geometry.ts'
import type { ShapeRow } from './shape-rows.ts'
import { answerOf, type X11Display } from './x11-display.ts'

// From the core protocol.
const CONFIGURE_NOTIFY = 22
const STRUCTURE_EVENTS = 1 << 17
const INHERITED = 0

/** The windows that hold the floating ones, by their ids. */
export const floatingContainers = new Set<number>()

/**
 * A window of our own that holds one of the browser's and that the window manager never sees: so it has no frame, no place in
 * the taskbar and no keyboard, and lies over full-screen windows. The browser would wipe a shape off its own window.
 */
export class X11FloatingFrame {
  readonly #display: X11Display
  readonly #shape: ShapeExtension
  readonly #content: number
  readonly #container: number
  #size = ''

  private constructor(display: X11Display, shape: ShapeExtension, content: number, transparency: X11Display['transparency']) {
    const { client, root } = (this.#display = display)
    this.#shape = shape
    this.#content = content
    this.#container = client.AllocID()
    floatingContainers.add(this.#container)
    const { depth, visual, colormap } = transparency ?? { depth: INHERITED, visual: INHERITED, colormap: INHERITED }
    const values = { overrideRedirect: 1, borderPixel: 0, colormap }
    client.CreateWindow(this.#container, root, 0, 0, 1, 1, 0, depth, INHERITED, visual, values)
    client.ChangeWindowAttributes(content, { overrideRedirect: 1 })
    client.ReparentWindow(content, this.#container, 0, 0)
    client.MapWindow(content)
  }

  /** Takes in a window that has opened out of sight. */
  static async around(display: X11Display, content: number, title: string): Promise<X11FloatingFrame> {
    const shape = await answerOf<ShapeExtension>((done) => display.client.require('shape', done))
    // KDE's desktop leaves pieces of what it has drawn around a window that is cut to a shape, unless that is transparent by nature.
    // GNOME's would give that no shadow.
    const transparency = (await display.managerName()) === 'KWin' ? display.transparency : undefined
    const frame = new X11FloatingFrame(display, shape, content, transparency)
    await display.setText(frame.#container, 'WM_NAME', title)
    return frame
  }

  /** In the device's pixels. */
  place({ x, y, width, height }: Rectangle): void {
    const { client } = this.#display
    if (this.#size !== `${width}x${height}`) client.ConfigureWindow(this.#content, { x: 0, y: 0, width, height })
    this.#size = `${width}x${height}`
    client.ConfigureWindow(this.#container, { x, y, width, height })
    // As a window manager would: from this the browser knows where on the screen the pointer is.
    const event = Buffer.alloc(32)
    event[0] = CONFIGURE_NOTIFY
    for (const at of [4, 8]) event.writeUInt32LE(this.#content, at)
    for (const [index, value] of [x, y, width, height].entries()) event.writeInt16LE(value, 16 + index * 2)
    client.SendEvent(this.#content, false, STRUCTURE_EVENTS, event)
  }

  /** Everywhere else, the eye and the pointer reach what lies beneath. */
  cutTo(rows: readonly ShapeRow[]): void {
    this.#shape.Rectangles(this.#shape.Op.Set, this.#shape.Kind.Bounding, this.#container, 0, 0, rows)
  }

  show(): void {
    this.#display.client.MapWindow(this.#container)
  }

  hide(): void {
    this.#display.client.UnmapWindow(this.#container)
  }

  raise(): void {
    this.#display.client.RaiseWindow(this.#container)
  }

  /** The browser's window is left for the browser to destroy. */
  destroy(): void {
    const { client, root } = this.#display
    client.UnmapWindow(this.#content)
    client.ReparentWindow(this.#content, root, 0, 0)
    client.DestroyWindow(this.#container)
    floatingContainers.delete(this.#container)
  }
}
