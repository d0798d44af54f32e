import { Message, type MessageBus } from '@jellybrick/dbus-next'
import type { Point } from '#native/shell/geometry.ts'

const DESKTOP = 'org.gnome.Mutter.RemoteDesktop'
const LEFT_BUTTON = 0x110

/** The real pointer of GNOME's window manager, in a test's hand. */
export class WaylandPointer {
  readonly #bus: MessageBus
  readonly #session: string
  #at: Point = { x: 0, y: 0 }

  private constructor(bus: MessageBus, session: string) {
    this.#bus = bus
    this.#session = session
  }

  static async take(bus: MessageBus): Promise<WaylandPointer> {
    const created = await bus.call(
      new Message({ destination: DESKTOP, path: `/${DESKTOP.replaceAll('.', '/')}`, interface: DESKTOP, member: 'CreateSession' })
    )
    const pointer = new WaylandPointer(bus, created!.body[0] as string)
    await pointer.#do('Start')
    // It can only be pushed, so it begins in the corner.
    await pointer.#push(-10_000, -10_000)
    return pointer
  }

  async move({ x, y }: Point): Promise<void> {
    await this.#push(x - this.#at.x, y - this.#at.y)
    this.#at = { x, y }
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
