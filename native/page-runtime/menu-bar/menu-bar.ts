/*
 * Turns keys and pointer events into steps of a MenuPath and has a MenuBarView draw the result.
 * The path, the view and the pointer listeners are made together when the menu opens and dropped
 * together when it closes. Whatever a step leads to passes through one method, which redraws,
 * closes, or closes and reports the chosen id. Shortcuts take the same way, whether the menu is
 * open or not.
 */
import { afterThePage } from '../after-the-page.ts'
import type { MenuBarEntry } from '../message-codec.ts'
import { shortcutOf } from '../shortcut-of.ts'
import { MenuBarView } from './menu-bar-view.ts'
import { MenuPath } from './menu-path.ts'

/**
 * The default action of mousedown would move the focus and the selection, so the presses are held
 * back along with the clicks.
 */
const POINTER_EVENTS = ['pointerdown', 'pointerup', 'pointermove', 'mousedown', 'mouseup', 'click', 'contextmenu'] as const

/**
 * The application menu in a window: out of sight until Alt or F10 is pressed, while its shortcuts always work. It never takes
 * the focus, so that the page's selection is still there for "Copy". Made before any script of the page, it hears every key first.
 */
export class MenuBar {
  readonly #onChoice: (id: number) => void
  #entries: MenuBarEntry[] = []
  #open: { path: MenuPath; view: MenuBarView; pointer: AbortController } | undefined
  /**
   * True from a press of Alt until another key, a pointer press, the wheel or a close intervenes;
   * only then does letting go of Alt count.
   */
  #isAltAlone = false

  constructor(onChoice: (id: number) => void) {
    this.#onChoice = onChoice
    addEventListener('keydown', (event) => this.#keyDown(event), true)
    addEventListener('keyup', (event) => this.#keyUp(event), true)
    for (const type of ['pointerdown', 'wheel']) addEventListener(type, () => (this.#isAltAlone = false), { capture: true, passive: true })
    addEventListener('blur', () => this.#close())
    afterThePage('keydown', (event) => this.#answerShortcut(event))
  }

  /**
   * An open menu is built anew and starts again at the first entry of the bar. With an empty list
   * it stays closed.
   */
  set(entries: MenuBarEntry[]): void {
    this.#entries = entries
    if (!this.#open) return
    this.#close()
    this.#show()
  }

  #keyDown(event: KeyboardEvent): void {
    // A field that the browser fills in reports a key without a name.
    if (!event.isTrusted || !event.key) return
    const shortcut = shortcutOf(event)
    // Alt repeats while it is held, and a repeat must not change the answer.
    if (!event.repeat) this.#isAltAlone = shortcut === 'Alt+Alt'
    if (this.#open) {
      keepFromPage(event)
      if (event.key === 'F10' || event.key === 'Tab') this.#close()
      else if (event.ctrlKey || event.metaKey) this.#answerShortcut(event)
      else this.#follow(this.#open.path.press(event.key))
    } else if (shortcut === 'F10' && this.#show()) keepFromPage(event)
  }

  #keyUp(event: KeyboardEvent): void {
    if (event.key !== 'Alt' || !this.#isAltAlone) return
    if (this.#open) this.#close()
    else if (!this.#show()) return
    event.preventDefault()
  }

  #answerShortcut(event: KeyboardEvent): void {
    const entry = event.isTrusted && event.key ? findShortcut(this.#entries, shortcutOf(event)) : undefined
    // While the menu is open the page does not get the keys, so even an entry that leaves them to
    // others is followed.
    if (!entry || (entry.leavesKeys && !this.#open)) return
    event.preventDefault()
    // A held shortcut is kept from the browser at every repeat but chosen only once.
    if (!event.repeat) this.#follow(entry)
  }

  #point(event: Event): void {
    keepFromPage(event)
    if (!this.#open || (event.type !== 'pointermove' && event.type !== 'click')) return
    const { path, view } = this.#open
    const place = view.placeAt(event as MouseEvent)
    // A click beside all rows closes the menu.
    if (event.type === 'click') this.#follow(place ? path.click(place) : 'closed')
    else if (place && path.hover(place)) view.draw(path)
  }

  #follow(outcome: MenuBarEntry | 'moved' | 'closed'): void {
    if (outcome === 'moved') return this.#open?.view.draw(this.#open.path)
    this.#close()
    if (outcome !== 'closed') this.#onChoice(outcome.id)
  }

  /** Answers whether the window has a menu. */
  #show(): boolean {
    if (this.#entries.length === 0) return false
    const { path, view, pointer } = (this.#open = {
      path: new MenuPath(this.#entries),
      view: new MenuBarView(),
      pointer: new AbortController()
    })
    for (const type of POINTER_EVENTS) addEventListener(type, (event) => this.#point(event), { capture: true, signal: pointer.signal })
    view.draw(path)
    return true
  }

  #close(): void {
    this.#open?.view.remove()
    this.#open?.pointer.abort()
    this.#open = undefined
    // If the window loses the focus while Alt is down, a later release of the key opens nothing.
    this.#isAltAlone = false
  }
}

function keepFromPage(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * Searches depth first, hidden entries included. A disabled match does not end the search, so an
 * enabled entry further on with the same shortcut still answers.
 */
function findShortcut(entries: readonly MenuBarEntry[], shortcut: string): MenuBarEntry | undefined {
  for (const entry of entries) {
    const found = entry.accelerator === shortcut ? entry : findShortcut(entry.submenu ?? [], shortcut)
    if (found?.isEnabled) return found
  }
  return undefined
}
