/*
 * Holds one connection to the X server and uses it to find, show, hide and restyle windows by
 * their numeric ids. Mapping and size hints are plain requests to the server, while activation and
 * state changes travel as messages to the root window, for the window manager to carry out. Atom
 * names go through a shared cache, so a method that names a property may first wait for a lookup.
 */
import x11, { type Client, type Display } from 'x11'

// From the core protocol and the window-manager conventions.
const ANY_TYPE = 0
const CLIENT_MESSAGE = 33
const UNMAP_NOTIFY = 18
/**
 * SubstructureNotify and SubstructureRedirect together (0x80000 | 0x100000), the mask under which
 * a window manager listens on the root window.
 */
const MANAGER_EVENTS = 0x00180000
const SOURCE_USER = 2
const SIZE_HINTS_BYTES = 18 * 4
const MINIMUM_SIZE_OFFSET = 5 * 4
const HAS_MINIMUM_SIZE = 1 << 4

export type WindowHint = 'above' | 'skip_taskbar' | 'skip_pager' | 'demands_attention'

/** What a browser cannot do with its own windows: hide and show them, keep them above others, bring them forward. */
export class X11Windows {
  readonly #client: Client
  readonly #root: number
  readonly #atoms = new Map<string, Promise<number>>()

  private constructor(display: Display) {
    this.#client = display.client
    this.#root = display.screen[0]!.root
  }

  /**
   * Errors before the connection stands reject the promise. Later ones meet a promise that is
   * already settled, so the listener then merely keeps the emitter from throwing.
   */
  static connect(onLost: () => void): Promise<X11Windows> {
    return new Promise((resolve, reject) => {
      const client = x11.createClient({ display: process.env.DISPLAY }, (error, display) =>
        error ? reject(error) : resolve(new X11Windows(display))
      )
      // A request about a window that has just gone fails; that changes nothing.
      client.on('error', (error) => reject(error))
      client.on('end', () => onLost())
    })
  }

  /** The managed window whose class holds `token`. */
  async find(token: string): Promise<number | undefined> {
    const list = await this.#property(this.#root, '_NET_CLIENT_LIST')
    for (let offset = 0; offset + 4 <= list.length; offset += 4) {
      const window = list.readUInt32LE(offset)
      // A window can vanish between the two requests. It then counts as having no class, and the
      // search goes on.
      const windowClass = await this.#property(window, 'WM_CLASS').catch(() => Buffer.alloc(0))
      if (windowClass.includes(token)) return window
    }
    return undefined
  }

  show(window: number): void {
    this.#client.MapWindow(window)
  }

  hide(window: number): void {
    this.#client.UnmapWindow(window)
    // The window manager forgets the window only when it is told so as well.
    const event = Buffer.alloc(32)
    event[0] = UNMAP_NOTIFY
    event.writeUInt32LE(this.#root, 4)
    event.writeUInt32LE(window, 8)
    this.#client.SendEvent(this.#root, false, MANAGER_EVENTS, event)
  }

  async activate(window: number): Promise<void> {
    await this.#tellManager(window, '_NET_ACTIVE_WINDOW', [SOURCE_USER, 0, 0, 0, 0])
  }

  async setHint(window: number, hint: WindowHint, isOn: boolean): Promise<void> {
    const atom = await this.#atom(`_NET_WM_STATE_${hint.toUpperCase()}`)
    // 1 adds the state and 0 removes it. The third value could name a second state to change along
    // with the first.
    await this.#tellManager(window, '_NET_WM_STATE', [isOn ? 1 : 0, atom, 0, SOURCE_USER, 0])
  }

  /** Keeps whatever else the window's own program said of its size. */
  async setMinimumSize(window: number, width: number, height: number): Promise<void> {
    const property = await this.#atom('WM_NORMAL_HINTS')
    const current = await this.#property(window, 'WM_NORMAL_HINTS')
    // Hints of another length are replaced by zeros, so that the flags vouch for nothing but the
    // minimum. In a complete property, flags of 0x200 become 0x210.
    const hints = current.length === SIZE_HINTS_BYTES ? Buffer.from(current) : Buffer.alloc(SIZE_HINTS_BYTES)
    hints.writeUInt32LE(hints.readUInt32LE(0) | HAS_MINIMUM_SIZE, 0)
    hints.writeUInt32LE(width, MINIMUM_SIZE_OFFSET)
    hints.writeUInt32LE(height, MINIMUM_SIZE_OFFSET + 4)
    this.#client.ChangeProperty(0, window, property, await this.#atom('WM_SIZE_HINTS'), 32, hints)
  }

  close(): void {
    this.#client.terminate()
  }

  async #tellManager(window: number, message: string, values: number[]): Promise<void> {
    const event = Buffer.alloc(32)
    event[0] = CLIENT_MESSAGE
    event[1] = 32
    event.writeUInt32LE(window, 4)
    event.writeUInt32LE(await this.#atom(message), 8)
    // Five values fill bytes 12 to 31 of the fixed 32; a sixth would fall past the end and throw.
    values.forEach((value, index) => event.writeUInt32LE(value, 12 + index * 4))
    this.#client.SendEvent(this.#root, false, MANAGER_EVENTS, event)
  }

  #atom(name: string): Promise<number> {
    let atom = this.#atoms.get(name)
    // The promise is cached rather than its value, so that overlapping calls for one name share a
    // single request.
    if (!atom) {
      atom = new Promise((resolve, reject) =>
        this.#client.InternAtom(false, name, (error, value) => (error ? reject(error) : resolve(value)))
      )
      this.#atoms.set(name, atom)
    }
    return atom
  }

  async #property(window: number, name: string): Promise<Buffer> {
    const property = await this.#atom(name)
    // The length counts units of four bytes, so at most 16 KiB come back: 4096 windows of a client
    // list.
    return new Promise((resolve, reject) =>
      this.#client.GetProperty(0, window, property, ANY_TYPE, 0, 4096, (error, value) => (error ? reject(error) : resolve(value.data)))
    )
  }
}
