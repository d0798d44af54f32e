import { EventEmitter } from 'node:events'
import { app } from '../app.ts'
import type { Image } from '../image.ts'
import { sessionBusAddress } from '../session-bus.ts'
import type { StatusNotifierItem } from './status-notifier-item.ts'
import type { TrayContent } from './tray-content.ts'

let hasSaidWhyNot = false

/** The app's icon in the desktop's panel, with its menu. Where there is no panel, the app does without. */
export class Tray extends EventEmitter<{ click: [] }> {
  static #isShown = false
  readonly icon: Image
  #content: TrayContent = { title: '', toolTip: '', menu: [] }
  #item: StatusNotifierItem | undefined
  #isDestroyed = false

  constructor(icon: Image) {
    super()
    this.icon = icon
    this.#draw().catch(sayWhyNot)
  }

  /** Whether the user sees the app's icon, and so finds the way back to a hidden window. */
  static get isShown(): boolean {
    return Tray.#isShown
  }

  get content(): TrayContent {
    return this.#content
  }

  setContent(content: TrayContent): void {
    this.#content = content
    this.#item?.show(content)
  }

  /** The panel takes the icon away, and its menu if that is open. */
  destroy(): void {
    this.#isDestroyed = true
    this.#item?.close()
    this.#item = undefined
    Tray.#isShown = false
  }

  async #draw(): Promise<void> {
    const busAddress = sessionBusAddress()
    if (!busAddress) throw new Error('there is no session bus')
    const { StatusNotifierItem } = await import('./status-notifier-item.ts')
    if (this.#isDestroyed) return
    const onClick = this.listenerCount('click') > 0 ? () => void this.emit('click') : undefined
    const onShown = () => void (Tray.#isShown = true)
    const onFailure = (error: unknown) => {
      Tray.#isShown = false
      sayWhyNot(error)
    }
    this.#item = new StatusNotifierItem({ busAddress, icon: this.icon, onClick, onShown, onFailure })
    this.#item.show(this.#content)
  }
}

function sayWhyNot(error: unknown): void {
  if (!hasSaidWhyNot) app.emit('problem', `The tray icon is not shown: ${error instanceof Error ? error.message : String(error)}`)
  hasSaidWhyNot = true
}
