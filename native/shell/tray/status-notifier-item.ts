/*
 * Puts an icon with a tool tip and a menu on the session bus and announces it to the panel's
 * watcher. The constructor exports both objects and then registers them, again whenever the
 * watcher gets a new owner. After that the panel reads the properties when it wants them, and
 * signals only tell it that something has changed. Failures on the way are reported through a
 * callback rather than thrown at whoever updates the icon.
 */
import { Message, sessionBus, type MessageBus } from '@jellybrick/dbus-next'
import { PNG } from 'pngjs'
import { app } from '../app.ts'
import type { Image } from '../image.ts'
import { busInterface } from './bus-interface.ts'
import { BusMenu, MENU_INTERFACE, oneLine } from './bus-menu.ts'
import type { TrayContent } from './tray-content.ts'

const BUS = { destination: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' }
const WATCHER_NAME = 'org.kde.StatusNotifierWatcher'
const WATCHER = { destination: WATCHER_NAME, path: '/StatusNotifierWatcher', interface: WATCHER_NAME }
const ITEM_INTERFACE = 'org.kde.StatusNotifierItem'
const ITEM_PATH = '/StatusNotifierItem'
const MENU_PATH = '/MenuBar'
const NAME = `${ITEM_INTERFACE}-${process.pid}-1`

export interface StatusNotifierOptions {
  busAddress: string
  icon: Image
  /** Without it, any click opens the menu. */
  onClick: (() => void) | undefined
  /** A panel shows the icon. */
  onShown: () => void
  /** No panel shows it, or none does any more. */
  onFailure: (error: unknown) => void
}

/** A tray icon as the panels of Linux desktops read it from the session bus. It lasts as long as its connection. */
export class StatusNotifierItem {
  readonly #bus: MessageBus
  readonly #menu = new BusMenu()
  readonly #onShown: () => void
  readonly #onFailure: (error: unknown) => void
  #toolTip = ''

  constructor({ busAddress, icon, onClick, onShown, onFailure }: StatusNotifierOptions) {
    const pixmaps = [pixmapOf(icon)]
    this.#onShown = onShown
    this.#onFailure = onFailure
    this.#bus = sessionBus({ busAddress })
    // Without a bus at that address no call ever settles; this is the only sign.
    ;(this.#bus as NodeJS.EventEmitter).on('error', onFailure)
    const item = busInterface(ITEM_INTERFACE, {
      properties: {
        Id: ['s', () => app.name],
        Title: ['s', () => app.name],
        Category: ['s', () => 'ApplicationStatus'],
        Status: ['s', () => 'Active'],
        IconName: ['s', () => ''],
        IconPixmap: ['a(iiay)', () => pixmaps],
        ToolTip: ['(sa(iiay)ss)', () => ['', [], this.#toolTip, '']],
        ItemIsMenu: ['b', () => !onClick],
        Menu: ['o', () => MENU_PATH]
      },
      methods: { Activate: ['ii', '', () => onClick?.()] }
    })
    // Both objects are exported before the registration, since a panel may read them as soon as it
    // knows the name.
    this.#bus.export(ITEM_PATH, item)
    this.#bus.export(MENU_PATH, this.#menu.exported)
    this.#followPanel().catch(onFailure)
  }

  /**
   * The menu is replaced on every call, because that also takes over new click handlers; the panel
   * is told only if the entries look different. The 0 in the signal is the menu's root, so the
   * whole layout counts as changed.
   */
  show({ toolTip, menu }: TrayContent): void {
    const hasNewToolTip = oneLine(toolTip) !== this.#toolTip
    // Stored before the signal goes out: NewToolTip carries no text, and the panel reads the
    // property in response.
    this.#toolTip = oneLine(toolTip)
    if (this.#menu.replace(menu)) this.#tell(Message.newSignal(MENU_PATH, MENU_INTERFACE, 'LayoutUpdated', 'ui', [this.#menu.revision, 0]))
    if (hasNewToolTip) this.#tell(Message.newSignal(ITEM_PATH, ITEM_INTERFACE, 'NewToolTip'))
  }

  close(): void {
    this.#bus.disconnect()
  }

  /** A panel may start after the app, or start again. */
  async #followPanel(): Promise<void> {
    this.#bus.on('message', ({ sender, member, body: [name, , owner] }) => {
      // The body holds the name, its old owner and its new one. An empty new owner means that the
      // watcher has left the bus.
      if (sender !== BUS.destination || member !== 'NameOwnerChanged' || name !== WATCHER_NAME) return
      if (owner) void this.#register()
      else this.#onFailure(new Error('the panel has ended'))
    })
    const rule = `type='signal',sender='${BUS.destination}',member='NameOwnerChanged',arg0='${WATCHER_NAME}'`
    await this.#bus.requestName(NAME)
    // Comes before the first registration, so that a watcher that starts in between is still
    // noticed.
    await this.#bus.call(new Message({ ...BUS, member: 'AddMatch', signature: 's', body: [rule] }))
    await this.#register()
  }

  /**
   * Handles its own failure, as the message listener does not wait for it. A failure is not final:
   * the next owner of the watcher's name brings another attempt.
   */
  async #register(): Promise<void> {
    try {
      await this.#bus.call(new Message({ ...WATCHER, member: 'RegisterStatusNotifierItem', signature: 's', body: [NAME] }))
      this.#onShown()
    } catch {
      this.#onFailure(new Error('no panel takes it'))
    }
  }

  #tell(signal: Message): void {
    try {
      this.#bus.send(signal)
    } catch (error) {
      this.#onFailure(error)
    }
  }
}

/** Each pixel with its opacity first. */
function pixmapOf({ png }: Image): [width: number, height: number, pixels: Buffer] {
  const { width, height, data } = PNG.sync.read(png)
  const pixels = Buffer.alloc(data.length)
  // The decoder gives red, green, blue and opacity, so a pixel 10, 20, 30, 255 becomes 255, 10,
  // 20, 30.
  for (let at = 0; at < data.length; at += 4) pixels.set([data[at + 3]!, ...data.subarray(at, at + 3)], at)
  return [width, height, pixels]
}
