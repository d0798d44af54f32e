import { setTimeout as wait } from 'node:timers/promises'
import { isWayland } from './capture/desktop-portal.ts'
import { intersection, type Rectangle, type Size } from './geometry.ts'
import type { SizeLimits, WindowFrame } from './window-frame.ts'
import { answerOf, type X11Display } from './x11-display.ts'

// From the conventions between programs and window managers.
const SOURCE_USER = 2
const SIZE_HINTS_NUMBERS = 18
const HAS_PLACE = (1 << 0) | (1 << 2)
const HAS_MINIMUM = 1 << 4
const HAS_MAXIMUM = 1 << 5
const MINIMUM = 5
const MAXIMUM = 7
const WITHDRAWN = 0
const REMOVE = 0
const OPACITY = '_NET_WM_WINDOW_OPACITY'
const OPAQUE = 0xffffffff
const MAXIMISED = ['_NET_WM_STATE_MAXIMIZED_VERT', '_NET_WM_STATE_MAXIMIZED_HORZ']
const ALL_WORKSPACES = 0xffffffff

/** Title bars and shadows are this wide at most, and one window's may lie over the next. */
const WINDOW_EDGE_PX = 40

const WITHDRAWAL_LIMIT_MS = 1000
const ACTIVATION_LIMIT_MS = 300
const POLL_MS = 10

/** A window on an X11 desktop. */
export class X11Frame implements WindowFrame {
  readonly #display: X11Display
  readonly #window: number
  /** How the hidden window was maximised, if it was. */
  #stateToRestore: number[] | undefined

  constructor(display: X11Display, window: number) {
    this.#display = display
    this.#window = window
  }

  async show(color: string): Promise<void> {
    this.#display.setBackground(this.#window, color)
    if (this.#stateToRestore) await this.#setState(this.#stateToRestore)
    this.#stateToRestore = undefined
    this.#display.map(this.#window)
  }

  /** The browser goes on drawing a window that is off the screen, unless it is marked as a minimised one would be. */
  async hide(): Promise<void> {
    const maximised = await Promise.all(MAXIMISED.map((name) => this.#display.atom(name)))
    this.#stateToRestore = (await this.#numbers('_NET_WM_STATE')).filter((one) => maximised.includes(one))
    const [opacity = OPAQUE] = await this.#numbers(OPACITY)
    if (this.#stateToRestore.length > 0) {
      // The window manager forgets the former size, unless the window has it again by then. Some would show it shrink: it is transparent
      // meanwhile.
      await this.#display.setProperty(this.#window, OPACITY, 'CARDINAL', [0])
      await this.#display.askManager(this.#window, '_NET_WM_STATE', [REMOVE, ...MAXIMISED, SOURCE_USER])
    }
    this.#display.unmap(this.#window)
    // The window manager clears the state as it lets go of the window.
    const limit = Date.now() + WITHDRAWAL_LIMIT_MS
    while (!(await this.#isWithdrawn()) && Date.now() < limit) await wait(POLL_MS)
    await this.#display.setProperty(this.#window, OPACITY, 'CARDINAL', [opacity])
    await this.#setState(['_NET_WM_STATE_HIDDEN'])
  }

  /** Some window managers leave a window alone that stands on another workspace, so it is fetched to this one first. */
  async activate(): Promise<void> {
    const [[own], [current]] = await Promise.all([
      this.#numbers('_NET_WM_DESKTOP'),
      this.#numbers('_NET_CURRENT_DESKTOP', this.#display.root)
    ])
    if (current !== undefined && own !== current && own !== ALL_WORKSPACES)
      await this.#display.askManager(this.#window, '_NET_WM_DESKTOP', [current, SOURCE_USER])
    await this.#display.askManager(this.#window, '_NET_ACTIVE_WINDOW', [SOURCE_USER, 0, 0])
  }

  /** The window manager can say so a moment after it has shown the window. */
  async isBroughtUp(): Promise<boolean> {
    const limit = Date.now() + ACTIVATION_LIMIT_MS
    while (!(await this.#isActive()) && Date.now() < limit) await wait(POLL_MS)
    return await this.#isActive()
  }

  async isUncovered(): Promise<boolean> {
    // There, most programs' windows are unknown to X11.
    if (isWayland()) return false
    const fromLowest = await this.#numbers('_NET_CLIENT_LIST_STACKING', this.#display.root)
    const index = fromLowest.indexOf(this.#window)
    if (index < 0) return false
    const [own, ...above] = await Promise.all(fromLowest.slice(index).map((window) => this.#placeOnScreen(window)))
    return own !== undefined && !above.some((other) => other && overlap(own, other))
  }

  /** GNOME has no button to flash, and would say in a banner of its own that the app is ready. */
  async flash(isOn: boolean): Promise<void> {
    if ((await this.#display.managerName()) === 'GNOME Shell') return
    await this.#display.askManager(this.#window, '_NET_WM_STATE', [Number(isOn), '_NET_WM_STATE_DEMANDS_ATTENTION', 0, SOURCE_USER])
  }

  async setSizeLimits({ min, max }: SizeLimits): Promise<void> {
    await this.#changeSizeHints((hints) => {
      if (min) hints.splice(MINIMUM, 2, min.width, min.height)
      if (max) hints.splice(MAXIMUM, 2, max.width, max.height)
      hints[0]! |= (min ? HAS_MINIMUM : 0) | (max ? HAS_MAXIMUM : 0)
    })
  }

  async makeDialog(parent: WindowFrame | undefined): Promise<void> {
    await this.#display.setProperty(this.#window, '_NET_WM_WINDOW_TYPE', 'ATOM', ['_NET_WM_WINDOW_TYPE_DIALOG'])
    await this.#setState(['_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER'])
    if (parent instanceof X11Frame) await this.#display.setProperty(this.#window, 'WM_TRANSIENT_FOR', 'WINDOW', [parent.#window])
    // The window manager puts a dialog in the middle unless the program asks for a place.
    await this.#changeSizeHints((hints) => (hints[0]! &= ~HAS_PLACE))
  }

  /** Keeps whatever else the browser said of the window's size. */
  async #changeSizeHints(change: (hints: number[]) => void): Promise<void> {
    const current = await this.#numbers('WM_NORMAL_HINTS')
    const hints = Array.from({ length: SIZE_HINTS_NUMBERS }, (_, index) => current[index] ?? 0)
    change(hints)
    await this.#display.setProperty(this.#window, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints)
  }

  /** Nothing while the window is minimised or on another workspace. */
  async #placeOnScreen(window: number): Promise<Rectangle | undefined> {
    const { client, root } = this.#display
    const [hidden, state, [own], [current], { width, height }, { destX: x, destY: y }] = await Promise.all([
      this.#display.atom('_NET_WM_STATE_HIDDEN'),
      this.#numbers('_NET_WM_STATE', window),
      this.#numbers('_NET_WM_DESKTOP', window),
      this.#numbers('_NET_CURRENT_DESKTOP', root),
      answerOf<Size>((done) => client.GetGeometry(window, done)),
      answerOf<{ destX: number; destY: number }>((done) => client.TranslateCoordinates(window, root, 0, 0, done))
    ])
    return state.includes(hidden) || (own !== current && own !== ALL_WORKSPACES) ? undefined : { x, y, width, height }
  }

  async #isActive(): Promise<boolean> {
    const [active] = await this.#numbers('_NET_ACTIVE_WINDOW', this.#display.root)
    return active === this.#window
  }

  async #isWithdrawn(): Promise<boolean> {
    const [state = WITHDRAWN] = await this.#numbers('WM_STATE')
    return state === WITHDRAWN
  }

  async #setState(state: (number | string)[]): Promise<void> {
    await this.#display.setProperty(this.#window, '_NET_WM_STATE', 'ATOM', state)
  }

  #numbers(property: string, window = this.#window): Promise<number[]> {
    return this.#display.numbers(window, property)
  }
}

function overlap(a: Rectangle, b: Rectangle): boolean {
  const { width, height } = intersection(a, b)
  return width > WINDOW_EDGE_PX && height > WINDOW_EDGE_PX
}
