import { Message, type MessageBus } from '@jellybrick/dbus-next'
import type { Point, Size } from '#native/shell/geometry.ts'

const DESKTOP = 'org.gnome.Mutter.RemoteDesktop'
const LEFT_BUTTON = 0x110
/** More of them take so long on a busy machine that what opens under the pointer closes again on the way to it. */
const STEPS = 8

/** The real pointer of GNOME's window manager, in a test's hand. */
export class WaylandPointer {
  readonly #bus: MessageBus
  readonly #session: string
  #at: Point

  private constructor(bus: MessageBus, session: string, { width, height }: Size) {
    this.#bus = bus
    this.#session = session
    this.#at = { x: width - 1, y: height - 1 }
  }

  static async take(bus: MessageBus, screen: Size): Promise<WaylandPointer> {
    const created = await bus.call(
      new Message({ destination: DESKTOP, path: `/${DESKTOP.replaceAll('.', '/')}`, interface: DESKTOP, member: 'CreateSession' })
    )
    const pointer = new WaylandPointer(bus, created!.body[0] as string, screen)
    await pointer.#do('Start')
    // It can only be pushed, so it begins in the corner.
    await pointer.#push(screen.width, screen.height)
    return pointer
  }

  /** Glides there as a hand moves it: a window for X11 does not notice the end of a visit that was a single jump. */
  async move({ x, y }: Point): Promise<void> {
    const { x: fromX, y: fromY } = this.#at
    for (let step = 1; step <= STEPS; step++) {
      const next = { x: fromX + Math.round(((x - fromX) * step) / STEPS), y: fromY + Math.round(((y - fromY) * step) / STEPS) }
      await this.#push(next.x - this.#at.x, next.y - this.#at.y)
      this.#at = next
    }
  }

  async press(): Promise<void> {
    await this.#do('NotifyPointerButton', 'ib', LEFT_BUTTON, true)
  }

  async release(): Promise<void> {
    await this.#do('NotifyPointerButton', 'ib', LEFT_BUTTON, false)
  }

  async #push(x: number, y: number): Promise<void> {
    await this.#do('NotifyPointerMotionRelative', 'dd', x, y)
  }

  async #do(member: string, signature = '', ...body: unknown[]): Promise<void> {
    const target = { destination: DESKTOP, path: this.#session, interface: `${DESKTOP}.Session` }
    await this.#bus.call(new Message({ ...target, member, signature, body }))
  }
}
