/*
 * Keeps the menu's elements in step with a MenuPath, one list per open level, the bar being list
 * 0. The constructor puts a layer over the whole window, draw is then called after each change of
 * the path, and remove ends the view for good. Every row is noted with its level and index as it
 * is built, so that placeAt can turn a pointer position back into a place that the path
 * understands. The view itself listens to no events and decides nothing.
 */
import type { MenuBarEntry } from '../message-codec.ts'
import type { MenuPath, MenuPlace } from './menu-path.ts'

/**
 * An !important rule for :host wins even over !important rules of the page, so the page cannot
 * restyle or move the layer.
 */
const STYLE = `
  :host { all: initial !important; position: fixed !important; inset: 0 !important; pointer-events: auto !important }
  * { box-sizing: border-box }
  [role=menubar], [role=menu] { --surface: #ffffff; --text: #171717; --quiet: #737373; --line: #e5e5e5; --marked: #ededed;
    position: fixed; background: var(--surface); color: var(--text); font: 13px/20px 'Inter Variable', system-ui, sans-serif;
    cursor: default; user-select: none; white-space: nowrap }
  @media (prefers-color-scheme: dark) {
    [role=menubar], [role=menu] { --surface: #262626; --text: #f5f5f5; --quiet: #a3a3a3; --line: #404040; --marked: #404040 }
  }
  [role=menubar] { inset: 0 0 auto; display: flex; padding: 4px 6px; border-bottom: 1px solid var(--line); box-shadow: 0 2px 8px #0000001a }
  [role=menu] { min-width: 200px; padding: 4px; border: 1px solid var(--line); border-radius: 8px; box-shadow: 0 6px 20px #00000026 }
  [role^=menuitem] { position: relative; display: flex; justify-content: space-between; gap: 32px; padding: 4px 10px; border-radius: 5px }
  [role=menuitemradio] { padding-left: 28px }
  [aria-checked=true]::before { content: '✓'; position: absolute; left: 10px }
  [data-marked]:not([aria-disabled]) { background: var(--marked) }
  [aria-disabled], kbd { color: var(--quiet); font: inherit }
  [role=separator] { height: 1px; margin: 4px -4px; background: var(--line) }
  [aria-live] { position: fixed; clip-path: inset(50%) }`

/** Draws the menu over all that the page shows, apart from the page's styles. */
export class MenuBarView {
  readonly #host = document.createElement('div')
  readonly #root = this.#host.attachShadow({ mode: 'open' })
  readonly #lists = document.createElement('div')
  /** Reads the marked entry out, as the focus stays in the page. */
  readonly #voice = document.createElement('div')
  readonly #places = new WeakMap<Element, MenuPlace>()

  constructor() {
    const style = new CSSStyleSheet()
    style.replaceSync(STYLE)
    this.#root.adoptedStyleSheets = [style]
    this.#voice.ariaLive = 'assertive'
    this.#root.append(this.#lists, this.#voice)
    // A manual popover lies in the top layer, above any z-index of the page, and neither Escape
    // nor a click elsewhere closes it. It has to be in the document before it can be shown.
    this.#host.popover = 'manual'
    document.documentElement.append(this.#host)
    this.#host.showPopover()
  }

  /** A list that is there already stays: a click counts only on the element on which the button went down. */
  draw(path: MenuPath): void {
    const { levels } = path
    let opener: Element | undefined
    for (const [level, { entries, marked }] of levels.entries()) {
      // A list is known by the id of its first entry. When the mark moves along the bar from one
      // submenu to another, list 0 matches and stays, while list 1 differs and is replaced
      // together with all below it.
      if (this.#lists.children[level]?.id !== `list-${entries[0]?.id}`) {
        this.#keepLists(level)
        this.#addList(entries, level, opener)
      }
      const rows = [...this.#lists.children[level]!.children]
      for (const [index, row] of rows.entries()) row.toggleAttribute('data-marked', index === marked)
      // The marked row is what the next list is placed against. With a mark of -1 no row is marked
      // and there is no opener.
      opener = rows[marked]
    }
    // Levels that the path has left go too: after Escape in a first submenu one level remains, and
    // so only the bar.
    this.#keepLists(levels.length)
    this.#voice.textContent = path.marked?.label ?? ''
  }

  placeAt({ clientX, clientY }: MouseEvent): MenuPlace | undefined {
    // The elements come topmost first, and those that are no row, such as a hint, are passed over
    // until one has a place.
    return this.#root
      .elementsFromPoint(clientX, clientY)
      .map((element) => this.#places.get(element))
      .find(Boolean)
  }

  remove(): void {
    this.#host.remove()
  }

  #keepLists(count: number): void {
    while (this.#lists.children.length > count) this.#lists.lastElementChild!.remove()
  }

  #addList(entries: readonly MenuBarEntry[], level: number, opener: Element | undefined): void {
    const list = this.#lists.appendChild(document.createElement('div'))
    list.id = `list-${entries[0]?.id}`
    list.role = opener ? 'menu' : 'menubar'
    // Separators get a place as well, so that a row's index stays the entry's index in its list.
    for (const [index, entry] of entries.entries()) this.#places.set(list.appendChild(rowOf(entry, level)), { level, index })
    if (!opener) return
    const { left, right, top, bottom } = opener.getBoundingClientRect()
    // The width can only be measured now that the rows are in the document. In a window 800 wide,
    // a list of 220 under an opener at 700 starts at 580 instead of running off the edge.
    list.style.left = `${Math.min(level === 1 ? left : right + 4, innerWidth - list.offsetWidth)}px`
    // Five pixels up make good the list's border of 1 and padding of 4, which puts its first row
    // level with the opener.
    list.style.top = `${level === 1 ? bottom + 2 : top - 5}px`
  }
}

function rowOf({ type, label = '', accelerator = '', isEnabled, isChecked, submenu }: MenuBarEntry, level: number): HTMLElement {
  const row = document.createElement('div')
  row.role = type === 'radio' ? 'menuitemradio' : (type ?? 'menuitem')
  if (!isEnabled) row.ariaDisabled = 'true'
  if (type === 'separator') return row
  if (type === 'radio') row.ariaChecked = String(Boolean(isChecked))
  if (submenu) row.ariaHasPopup = 'menu'
  const hint = document.createElement('kbd')
  hint.ariaHidden = 'true'
  hint.textContent = submenu ? '›' : accelerator.replace('Control', 'Ctrl').replace('Command', '⌘')
  row.append(label, ...(level > 0 ? [hint] : []))
  return row
}
