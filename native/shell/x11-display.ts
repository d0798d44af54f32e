import { EventEmitter, on } from 'node:events'
import x11, { type Answer, type Client, type Display, type WindowEvent } from 'x11'

// From the core protocol.
const ANY_TYPE = 0
const REPLACE = 0
const CLIENT_MESSAGE = 33
const UNMAP_NOTIFY = 18
export const PROPERTY_CHANGES = 1 << 22
/** Of a window itself, its end among them; the next one is for those below it. */
const OWN_CHANGES = 1 << 17
export const WINDOW_CHANGES = 1 << 19
const DEPTH_WITH_ALPHA = 32
const TRUE_COLOR = 4
const MANAGER_EVENTS = (1 << 19) | (1 << 20)

/** As long as a slow browser may take to open a window. */
export const APPEARANCE_TIMEOUT_MS = 30_000
/** The first of them comes where the window manager puts its frame around the window, the other one where it does not. */
export const SIGNS_OF_BEING_SHOWN = ['ReparentNotify', 'MapNotify']

/** Larger than any screen: a window shows of those in it only what lies within its edges. */
const WHOLE_WINDOW = 16_000
/** A window that is transparent by nature needs that said of each colour; any other ignores it. */
const OPAQUE = 0xff000000

/** With or without its scheme; no title of a page looks like that. */
const ADDRESS = /^\S+\/\S/

/** The answer to a request, as a promise. */
export function answerOf<T>(ask: (done: Answer<T>) => void): Promise<T> {
  return new Promise((resolve, reject) => ask((error, answer) => (error ? reject(error) : resolve(answer))))
}

/** Our own connection to the X server, for what a browser does not do with its windows. */
export class X11Display {
  readonly client: Client
  readonly root: number
  /** What a window needs to be transparent by nature; nothing on a display that knows no such windows. */
  readonly transparency: { depth: number; visual: number; colormap: number } | undefined
  readonly #atoms = new Map<string, Promise<number>>()
  /** Apart from the client, whose errors about windows that have just gone concern nobody who waits for events. */
  readonly events = new EventEmitter<{ event: [event: WindowEvent] }>()
  #waiting = 0

  private constructor(display: Display) {
    this.client = display.client
    const [screen] = display.screen
    this.root = screen!.root
    const visual = Object.values(screen!.depths[DEPTH_WITH_ALPHA] ?? {}).find((one) => one.class === TRUE_COLOR)?.vid
    if (visual !== undefined) {
      this.transparency = { depth: DEPTH_WITH_ALPHA, visual, colormap: this.client.AllocID() }
      this.client.CreateColormap(this.transparency.colormap, this.root, visual, 0)
    }
    this.client.on('event', (event) => this.events.emit('event', event))
  }

  /** `onLost` hears of the end of a display that was there. */
  static connect(onLost: () => void): Promise<X11Display> {
    return new Promise((resolve, reject) => {
      const client = x11.createClient({ display: process.env.DISPLAY }, (error, display) => {
        if (error) return reject(error)
        // A display that ends in the middle of a request says no "end".
        client.stream.once('close', onLost)
        resolve(new X11Display(display))
      })
      // A request about a window that has just gone fails; that changes nothing.
      client.on('error', (error) => reject(error))
    })
  }

  /** The window whose class holds `token`, as soon as it is on the screen. `onMade` gets it before that, unless it is there already. */
  async appearance(token: string, onMade: (window: number) => void = () => {}): Promise<number> {
    const events = on(this.events, 'event', { signal: AbortSignal.timeout(APPEARANCE_TIMEOUT_MS) }) as AsyncIterableIterator<[WindowEvent]>
    this.#hearRoot(+1)
    try {
      const window = await this.#windowOnScreen(token)
      if (window === undefined) return await this.#nextWindow(events, token, onMade)
      onMade(window)
      return window
    } catch (error) {
      throw new Error('The window did not appear', { cause: error })
    } finally {
      void events.return?.()
      this.#hearRoot(-1)
    }
  }

  async isOfClass(window: number, token: string): Promise<boolean> {
    const windowClass = await this.property(window, 'WM_CLASS').catch(() => undefined)
    return windowClass?.includes(token) ?? false
  }

  /** Hands a window to the window manager, which shows it. One that has opened out of sight was kept from it until now. */
  map(window: number): void {
    this.client.UnmapWindow(window)
    this.client.ChangeWindowAttributes(window, { overrideRedirect: 0 })
    this.client.MapWindow(window)
  }

  /** Takes a window off the screen. The window manager forgets it only when it is told so as well. */
  unmap(window: number): void {
    this.client.UnmapWindow(window)
    const event = Buffer.alloc(32)
    event[0] = UNMAP_NOTIFY
    event.writeUInt32LE(this.root, 4)
    event.writeUInt32LE(window, 8)
    this.client.SendEvent(this.root, false, MANAGER_EVENTS, event)
  }

  /** Asks the window manager for something; texts stand for the atoms of that name. */
  async askManager(window: number, request: string, values: readonly (number | string)[]): Promise<void> {
    const event = Buffer.alloc(32)
    event[0] = CLIENT_MESSAGE
    event[1] = 32
    event.writeUInt32LE(window, 4)
    event.writeUInt32LE(await this.atom(request), 8)
    for (const [index, value] of values.entries()) event.writeUInt32LE(await this.#number(value), 12 + index * 4)
    this.client.SendEvent(this.root, false, MANAGER_EVENTS, event)
  }

  /** What the window manager calls itself. One that has crashed has left only the number of its window. */
  async managerName(): Promise<string> {
    const [window = this.root] = await this.numbers(this.root, '_NET_SUPPORTING_WM_CHECK')
    return String(await this.property(window, '_NET_WM_NAME').catch(() => ''))
  }

  async property(window: number, name: string, mostWords = 4096): Promise<Buffer> {
    const property = await this.atom(name)
    const { data } = await answerOf<{ data: Buffer }>((done) => this.client.GetProperty(0, window, property, ANY_TYPE, 0, mostWords, done))
    return data
  }

  async numbers(window: number, name: string): Promise<number[]> {
    const data = await this.property(window, name)
    return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4))
  }

  async setProperty(window: number, name: string, type: string, values: readonly (number | string)[]): Promise<void> {
    const data = Buffer.alloc(values.length * 4)
    for (const [index, value] of values.entries()) data.writeUInt32LE(await this.#number(value), index * 4)
    this.client.ChangeProperty(REPLACE, window, await this.atom(name), await this.atom(type), 32, data)
  }

  async setText(window: number, name: string, text: string): Promise<void> {
    this.client.ChangeProperty(REPLACE, window, await this.atom(name), await this.atom('STRING'), 8, Buffer.from(text, 'latin1'))
  }

  /** While a page has no title yet, the browser calls its window by the address. The window gets `title` instead. */
  hideAddress(window: number, title: string): void {
    const hide = async (): Promise<void> => {
      if (!ADDRESS.test(String(await this.property(window, '_NET_WM_NAME')))) return
      this.client.ChangeProperty(REPLACE, window, await this.atom('_NET_WM_NAME'), await this.atom('UTF8_STRING'), 8, Buffer.from(title))
    }
    const stop = (): void => {
      this.events.off('event', hear)
      this.client.ChangeWindowAttributes(window, { eventMask: 0 })
    }
    // A window that has gone has no properties.
    const hear = ({ wid }: Pick<WindowEvent, 'wid'>): void => void (wid === window && hide().catch(stop))
    this.events.on('event', hear)
    this.client.ChangeWindowAttributes(window, { eventMask: PROPERTY_CHANGES | OWN_CHANGES })
    hear({ wid: window })
  }

  /** Fills a window with a colour such as "#171717", whatever its program draws there, until the answer is called. */
  cover(window: number, color: string): () => void {
    const cover = this.client.AllocID()
    this.client.CreateWindow(cover, window, 0, 0, WHOLE_WINDOW, WHOLE_WINDOW, 0, 0, 0, 0, { backgroundPixel: pixelOf(color) })
    this.client.MapWindow(cover)
    // What the cover has hidden is filled with it until the program draws that again.
    this.setBackground(window, color)
    return () => this.client.DestroyWindow(cover)
  }

  /** What a window shows where its program has not drawn yet. */
  setBackground(window: number, color: string): void {
    this.client.ChangeWindowAttributes(window, { backgroundPixel: pixelOf(color) })
  }

  /** The display has done all that it was asked for until now. */
  async settled(): Promise<void> {
    await answerOf((done) => this.client.QueryTree(this.root, done))
  }

  close(): void {
    this.client.terminate()
  }

  /** On a slow machine, the window can be there before anybody listens. */
  async #windowOnScreen(token: string): Promise<number | undefined> {
    for (const window of await this.numbers(this.root, '_NET_CLIENT_LIST')) {
      if (await this.isOfClass(window, token)) return window
    }
    return undefined
  }

  async #nextWindow(events: AsyncIterable<[WindowEvent]>, token: string, onMade: (window: number) => void): Promise<number> {
    let made: number | undefined
    for await (const [{ name, wid }] of events) {
      // A program names the class of its window only after it has made the window.
      if (name === 'CreateNotify') this.client.ChangeWindowAttributes(wid, { eventMask: PROPERTY_CHANGES })
      if (wid === this.root) {
        // The root's list of windows may have changed.
        const window = await this.#windowOnScreen(token)
        if (window === undefined) continue
        if (made === undefined) onMade(window)
        return window
      }
      if (made === undefined && (await this.isOfClass(wid, token))) {
        made = wid
        onMade(wid)
      }
      if (wid === made && SIGNS_OF_BEING_SHOWN.includes(name)) return wid
    }
    throw new Error('The display is gone')
  }

  /** Other programs change the root all day, so it is heard only while somebody waits for a window. */
  #hearRoot(change: 1 | -1): void {
    this.#waiting += change
    this.client.ChangeWindowAttributes(this.root, { eventMask: this.#waiting > 0 ? WINDOW_CHANGES | PROPERTY_CHANGES : 0 })
  }

  async #number(value: number | string): Promise<number> {
    return typeof value === 'number' ? value : await this.atom(value)
  }

  atom(name: string): Promise<number> {
    let atom = this.#atoms.get(name)
    if (!atom) {
      atom = answerOf<number>((done) => this.client.InternAtom(false, name, done))
      this.#atoms.set(name, atom)
    }
    return atom
  }
}

function pixelOf(color: string): number {
  return OPAQUE + Number.parseInt(color.slice(1), 16)
}
