import type { MenuBarEntry } from '../message-codec.ts'

/** An entry by the list that it stands in, the bar being list 0, and its number there. */
export interface MenuPlace {
  level: number
  index: number
}

type Outcome = MenuBarEntry | 'moved' | 'closed'

/** In a list that was opened by the pointer. */
const NOTHING = -1

/** Where the user is in the menu: the marked entry of the bar, and of each list that is open below it. */
export class MenuPath {
  readonly #bar: readonly MenuBarEntry[]
  #marks = [0]

  constructor(bar: readonly MenuBarEntry[]) {
    this.#bar = bar
  }

  /** The bar and the open lists. */
  get levels(): { entries: MenuBarEntry[]; marked: number }[] {
    let list = this.#bar
    return this.#marks.map((marked) => {
      const entries = list.filter(({ isVisible }) => isVisible)
      list = entries[marked]?.submenu ?? []
      return { entries, marked }
    })
  }

  get marked(): MenuBarEntry | undefined {
    const { entries, marked } = this.levels.at(-1)!
    return entries[marked]
  }

  press(key: string): Outcome {
    const depth = this.#marks.length
    if (key === 'Enter' || key === ' ') return this.#choose()
    if (key === 'Escape' && depth === 1) return 'closed'
    if (key === 'Escape' || (key === 'ArrowLeft' && depth > 2)) this.#marks.pop()
    else if (key === 'ArrowRight' && depth > 1 && this.marked?.submenu) this.#enter(1)
    else if (key === 'ArrowLeft' || key === 'ArrowRight') {
      this.#marks.length = 1
      this.#step(key === 'ArrowLeft' ? -1 : 1)
      if (depth > 1) this.#enter(1)
    } else if (key === 'ArrowDown' || key === 'ArrowUp') {
      const direction = key === 'ArrowUp' ? -1 : 1
      if (depth === 1) this.#enter(direction)
      else this.#step(direction)
    } else if (key.length === 1) {
      // A letter only leads to an entry: whoever touched Alt by mistake and writes on must not quit the app.
      const isFound = this.#step(1, ({ label }) => label?.[0]?.toLowerCase() === key.toLowerCase())
      if (depth === 1 && !isFound) return 'closed'
      if (depth === 1) this.#enter(1)
    }
    return 'moved'
  }

  /** Answers whether anything has changed. */
  hover({ level, index }: MenuPlace): boolean {
    const isOpen = this.#marks.length > 1
    if (this.#marks[level] === index) return false
    this.#marks = [...this.#marks.slice(0, level), index]
    if (isOpen && this.marked?.submenu) this.#marks.push(NOTHING)
    return true
  }

  click({ level, index }: MenuPlace): Outcome {
    const wasOpen = level === 0 && this.#marks.length > 1
    this.#marks = [...this.#marks.slice(0, level), index]
    if (!this.marked?.submenu) return this.#choose()
    if (!wasOpen) this.#marks.push(NOTHING)
    return 'moved'
  }

  #choose(): Outcome {
    const { marked } = this
    if (marked?.submenu) this.#enter(1)
    return marked?.isEnabled && !marked.submenu ? marked : 'moved'
  }

  #enter(direction: 1 | -1): void {
    this.#marks.push(NOTHING)
    this.#step(direction)
  }

  /** Marks the next entry of the last list that can be chosen, round its end. */
  #step(direction: 1 | -1, fits: (entry: MenuBarEntry) => boolean = () => true): boolean {
    const { entries, marked } = this.levels.at(-1)!
    const from = marked === NOTHING && direction === -1 ? 0 : marked
    const order = entries.map((_, step) => (from + direction * (step + 1) + entries.length) % entries.length)
    const next = order.find((index) => entries[index]!.isEnabled && fits(entries[index]!))
    if (next !== undefined) this.#marks[this.#marks.length - 1] = next
    return next !== undefined
  }
}
