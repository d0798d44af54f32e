import { on } from 'node:events'
import { Message, Variant, type MessageBus } from '@jellybrick/dbus-next'

const NAME = 'org.freedesktop.impl.portal.desktop.test'
const INTERFACE = 'org.freedesktop.impl.portal.ScreenCast'
const DESKTOP = 'org.gnome.Mutter.ScreenCast'

const GRANTED = 0
const CANCELLED = 1
const SCREENS = 1
const WINDOWS = 2
const POINTER_IN_PICTURE = 2
const UNKNOWN_FILM = 1_000_000

/** The part of a desktop that asks the user what a program may film, with a test in the user's place. The films are real. */
export class ScreenCastPortal {
  static readonly description = `[portal]\nDBusName=${NAME}\nInterfaces=${INTERFACE};\nUseIn=gnome\n`
  /** What the user answers from now on. A broken desktop then shares a film without pictures. */
  answer: 'share' | 'cancel' | 'share, but broken' = 'share'
  /** What programs have asked for, one after the other. */
  readonly questions: ('screen' | 'window')[] = []
  readonly #bus: MessageBus
  /** The desktop's film of each program's session. */
  readonly #films = new Map<string, string>()

  private constructor(bus: MessageBus) {
    this.#bus = bus
  }

  static async open(bus: MessageBus): Promise<ScreenCastPortal> {
    const portal = new ScreenCastPortal(bus)
    bus.addMethodHandler((message) => portal.#hear(message))
    await bus.requestName(NAME)
    return portal
  }

  /** Ends all films, as "Stop sharing" in the desktop's panel does. */
  async stopSharing(): Promise<void> {
    for (const session of this.#films.keys()) {
      this.#bus.send(Message.newSignal(session, 'org.freedesktop.impl.portal.Session', 'Closed'))
      await this.#stop(session)
    }
  }

  #hear(message: Message): boolean {
    const answer = (signature: string, ...body: unknown[]): true => {
      this.#bus.send(Message.newMethodReturn(message, signature, body))
      return true
    }
    const [, session, , options] = message.body as [string, string, string, Record<string, Variant<number>>]
    switch (`${message.interface}.${message.member}`) {
      case 'org.freedesktop.DBus.Properties.GetAll':
        return answer('a{sv}', {
          AvailableSourceTypes: new Variant('u', SCREENS | WINDOWS),
          AvailableCursorModes: new Variant('u', POINTER_IN_PICTURE),
          version: new Variant('u', 4)
        })
      case `${INTERFACE}.CreateSession`:
        return answer('ua{sv}', GRANTED, {})
      case `${INTERFACE}.SelectSources`:
        this.questions.push(options.types?.value === WINDOWS ? 'window' : 'screen')
        return answer('ua{sv}', GRANTED, {})
      case `${INTERFACE}.Start`:
        if (this.answer === 'cancel') return answer('ua{sv}', CANCELLED, {})
        void (this.answer === 'share' ? this.#film(session) : Promise.resolve(UNKNOWN_FILM)).then((node) => {
          const about = { source_type: new Variant('u', this.questions.at(-1) === 'window' ? WINDOWS : SCREENS) }
          answer('ua{sv}', GRANTED, { streams: new Variant('a(ua{sv})', [[node, about]]) })
        })
        return true
      case 'org.freedesktop.impl.portal.Session.Close':
        void this.#stop(message.path!)
        return answer('')
      default:
        return false
    }
  }

  /** Has the desktop film its screen, or the window that has the keyboard, and answers with the film's number at the sound server. */
  async #film(session: string): Promise<number> {
    const film = await this.#ask('/org/gnome/Mutter/ScreenCast', DESKTOP, 'CreateSession', 'a{sv}', {})
    this.#films.set(session, film)
    const pointer = { 'cursor-mode': new Variant('u', 1) }
    const stream =
      this.questions.at(-1) === 'window'
        ? await this.#ask(film, `${DESKTOP}.Session`, 'RecordWindow', 'a{sv}', pointer)
        : await this.#ask(film, `${DESKTOP}.Session`, 'RecordMonitor', 'sa{sv}', 'Meta-0', pointer)
    const match = `type='signal',path='${stream}',member='PipeWireStreamAdded'`
    await this.#bus.call(
      new Message({
        destination: 'org.freedesktop.DBus',
        path: '/org/freedesktop/DBus',
        interface: 'org.freedesktop.DBus',
        member: 'AddMatch',
        signature: 's',
        body: [match]
      })
    )
    // Also hears of the film when that comes together with the answer.
    const messages = on(this.#bus as never, 'message') as AsyncIterableIterator<[Message]>
    await this.#ask(film, `${DESKTOP}.Session`, 'Start', '')
    for await (const [message] of messages) {
      if (message.path === stream && message.member === 'PipeWireStreamAdded') return message.body[0] as number
    }
    throw new Error('The desktop has ended')
  }

  async #stop(session: string): Promise<void> {
    const film = this.#films.get(session)
    if (!this.#films.delete(session)) return
    await this.#ask(film!, `${DESKTOP}.Session`, 'Stop', '')
  }

  async #ask(path: string, ofInterface: string, member: string, signature: string, ...body: unknown[]): Promise<string> {
    const answer = await this.#bus.call(new Message({ destination: DESKTOP, path, interface: ofInterface, member, signature, body }))
    return answer!.body[0] as string
  }
}
