import type { RandrExtension } from 'x11'
import { isWayland } from './capture/desktop-portal.ts'
import type { Display } from './display.ts'
import { intersection, scaled, type Cursor, type Point, type Rectangle, type Size } from './geometry.ts'
import { freePartOf, workAreaOf } from './work-area.ts'
import { answerOf, X11Display } from './x11-display.ts'
import { floatingContainers } from './x11-floating-frame.ts'

// From the core protocol and RandR 1.5.
const ROOT_CHANGES = (1 << 17) | (1 << 22)
const GET_MONITORS = 42
const USUAL_DPI = 96

interface Monitor {
  id: string
  isPrimary: boolean
  bounds: Rectangle
}

/** The monitors and the pointer of an X11 desktop, over a connection of their own: it hears the root window all the time. */
export class X11Screens {
  readonly #display: X11Display
  #scale = 1
  #lostAt: Point | undefined

  private constructor(display: X11Display) {
    this.#display = display
  }

  static async connect(onLost: () => void): Promise<X11Screens> {
    return new X11Screens(await X11Display.connect(onLost))
  }

  onChange(listener: () => void): void {
    const { client, root } = this.#display
    const watched = Promise.all(['_NET_WORKAREA', 'RESOURCE_MANAGER'].map((name) => this.#display.atom(name))).catch((): number[] => [])
    client.ChangeWindowAttributes(root, { eventMask: ROOT_CHANGES })
    client.on('event', ({ name, atom = 0 }) => {
      void watched.then((atoms) => (name === 'ConfigureNotify' || atoms.includes(atom)) && listener())
    })
  }

  async cursor(): Promise<Cursor> {
    const { client, root } = this.#display
    const { rootX, rootY, child } = await answerOf<{ rootX: number; rootY: number; child: number }>((done) =>
      client.QueryPointer(root, done)
    )
    if (isWayland() && !floatingContainers.has(child)) this.#lostAt = { x: rootX, y: rootY }
    // A window that opens or moves to where the pointer was lost seems to have found it. Only a move shows that it is back.
    const isLost = rootX === this.#lostAt?.x && rootY === this.#lostAt.y
    if (!isLost) this.#lostAt = undefined
    return { x: Math.round(rootX / this.#scale), y: Math.round(rootY / this.#scale), isLost }
  }

  /** Never none: without monitors, the whole screen counts as one. */
  async displays(): Promise<Display[]> {
    const { client, root } = this.#display
    const { width, height } = await answerOf<Size>((done) => client.GetGeometry(root, done))
    const listed = await this.#monitors().catch(() => [])
    const monitors = listed.length > 0 ? listed : [{ id: 'screen', isPrimary: true, bounds: { x: 0, y: 0, width, height } }]
    const resources = String(await this.#display.property(root, 'RESOURCE_MANAGER'))
    const scaleFactor = (this.#scale = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1]) / USUAL_DPI || 1)
    const freePart = monitors.length === 1 ? await this.#byWindowManager() : await this.#byPanels({ width, height })
    return monitors.map(({ bounds, ...monitor }) => ({
      ...monitor,
      bounds: scaled(bounds, 1 / scaleFactor),
      workArea: scaled(freePart(bounds), 1 / scaleFactor),
      scaleFactor
    }))
  }

  /** The window manager names one rectangle for all monitors, which is right only when there is one. */
  async #byWindowManager(): Promise<(monitor: Rectangle) => Rectangle> {
    const [x = 0, y = 0, width, height] = await this.#display.numbers(this.#display.root, '_NET_WORKAREA')
    return (monitor) => (width && height ? intersection(monitor, { x, y, width, height }) : monitor)
  }

  async #byPanels(screen: Size): Promise<(monitor: Rectangle) => Rectangle> {
    // GNOME's own panels are no windows. It names the free part of each monitor instead, which is the same on all workspaces.
    const areas = await this.#display.numbers(this.#display.root, '_GTK_WORKAREAS_D0')
    // A window manager that takes over from GNOME's leaves the old ones there.
    const known = await this.#display.numbers(this.#display.root, '_NET_SUPPORTED')
    if (areas.length > 0 && known.includes(await this.#display.atom('_GTK_WORKAREAS'))) return (monitor) => freePartOf(monitor, areas)
    const windows = await this.#display.numbers(this.#display.root, '_NET_CLIENT_LIST')
    const struts = await Promise.all(windows.map((window) => this.#display.numbers(window, '_NET_WM_STRUT_PARTIAL').catch(() => [])))
    return (monitor) => workAreaOf(monitor, screen, struts)
  }

  /** The client's package lacks this request. */
  async #monitors(): Promise<Monitor[]> {
    const { client, root } = this.#display
    const { majorOpcode } = await answerOf<RandrExtension>((done) => client.require('randr', done))
    const request = Buffer.from([majorOpcode, GET_MONITORS, 3, 0, 0, 0, 0, 0, 1, 0, 0, 0])
    request.writeUInt32LE(root, 4)
    return await answerOf<Monitor[]>((done) => {
      client.replies[++client.seq_num] = [readMonitors, done]
      client.pack_stream.put(request)
      client.pack_stream.submit(true)
    })
  }
}

function readMonitors(reply: Buffer): Monitor[] {
  let next = 24
  return Array.from({ length: reply.readUInt32LE(4) }, () => {
    const monitor = reply.subarray(next)
    next += 24 + 4 * monitor.readUInt16LE(6)
    return {
      id: String(monitor.readUInt32LE(0)),
      isPrimary: monitor[4] === 1,
      bounds: { x: monitor.readInt16LE(8), y: monitor.readInt16LE(10), width: monitor.readUInt16LE(12), height: monitor.readUInt16LE(14) }
    }
  })
}
