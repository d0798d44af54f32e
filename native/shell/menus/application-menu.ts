/*
 * Turns the menu that is set into plain entries that can be sent to pages, and keeps the click
 * functions here under numbers. Each window gets the current entries whenever a document starts,
 * and again when the menu or a radio mark changes. A choice comes back as a signal with the
 * number, which leads to the stored action and runs it with the window it came from.
 */
import { MENU, type MenuBarEntry } from '../../page-runtime/message-codec.ts'
import { allWindows, windowEvents, type AppWindow } from '../app-window.ts'
import { app } from '../app.ts'
import type { MenuItem } from './menu-item.ts'
import { standardEntries } from './standard-entries.ts'

/** The menu of the windows that the user works in. Their pages draw it, match its keys and tell what was chosen. */
class ApplicationMenu {
  #entries: MenuBarEntry[] = []
  readonly #actions = new Map<number, (window: AppWindow) => unknown>()
  /** No number is given twice, so a choice in a menu that has just been replaced chooses nothing. */
  #lastId = 0

  constructor() {
    for (const window of allWindows()) this.#serve(window)
    windowEvents.on('created', (window) => this.#serve(window))
  }

  set(menu: readonly MenuItem[]): void {
    // The old actions must go before the new entries are made, because making them fills this same
    // map.
    this.#actions.clear()
    this.#entries = this.#toEntries(menu)
    this.#sendToAll()
  }

  #serve(window: AppWindow): void {
    window.page.on('did-start-document', () => window.page.send(MENU, this.#entries))
    window.page.on('signal', (signal) => 'menuChoice' in signal && void this.#choose(signal.menuChoice, window))
  }

  #sendToAll(): void {
    for (const { page } of allWindows()) page.send(MENU, this.#entries)
  }

  async #choose(id: number, window: AppWindow): Promise<void> {
    try {
      await this.#actions.get(id)?.(window)
    } catch (error) {
      app.emit('problem', 'An entry of the menu failed', error)
    }
  }

  #toEntries(items: readonly MenuItem[]): MenuBarEntry[] {
    const entries = items.map(({ role, type, submenu, click, ...item }): MenuBarEntry => {
      const { label, accelerator, leavesKeys, run } = role ? standardEntries()[role] : { ...item, leavesKeys: false, run: click }
      const id = ++this.#lastId
      // The action reads the finished list only when it is chosen, after the mapping has returned,
      // so a radio entry can mark its whole list.
      this.#actions.set(id, (window) => {
        if (type === 'radio') this.#mark(id, entries)
        return run?.(window)
      })
      return {
        id,
        type: type === 'header' ? undefined : type,
        label,
        accelerator,
        leavesKeys,
        isEnabled: item.isEnabled ?? Boolean(run ?? submenu),
        isVisible: item.isVisible ?? true,
        isChecked: item.isChecked,
        submenu: submenu && this.#toEntries(submenu)
      }
    })
    return entries
  }

  /**
   * The other entries of the same list lose their mark: with ids 4, 5 and 6, choosing 5 leaves
   * only 5 checked.
   */
  #mark(id: number, group: MenuBarEntry[]): void {
    for (const entry of group) entry.isChecked = entry.id === id
    this.#sendToAll()
  }
}

export const applicationMenu = new ApplicationMenu()
