import { Variant } from '@jellybrick/dbus-next'
import { app } from '../app.ts'
import type { MenuItem } from '../menus/menu-item.ts'
import { busInterface } from './bus-interface.ts'

export const MENU_INTERFACE = 'com.canonical.dbusmenu'
const ROOT = 0
const LAYOUT = '(ia{sv}av)'

type Properties = Record<string, Variant>

/** A menu of one level that a panel reads over the bus and draws itself. */
export class BusMenu {
  revision = 0
  /** No number is given twice: a panel may still show the menu before this one, and a click there must not hit another entry. */
  #lastId = ROOT
  #items = new Map<number, MenuItem>()
  #formerItems = new Map<number, MenuItem>()

  readonly exported = busInterface(MENU_INTERFACE, {
    properties: { Version: ['u', () => 3], Status: ['s', () => 'normal'], TextDirection: ['s', () => 'ltr'] },
    methods: {
      GetLayout: ['iias', `u${LAYOUT}`, (id: number) => [this.revision, this.#layout(id)]],
      GetGroupProperties: [
        'aias',
        'a(ia{sv})',
        (ids: number[]) => (ids.length > 0 ? ids : [...this.#items.keys()]).map((id) => [id, this.#properties(id)])
      ],
      GetProperty: ['is', 'v', (id: number, name: string) => this.#properties(id)[name] ?? new Variant('s', '')],
      Event: ['isvu', '', (id: number, event: string) => this.#hear(id, event)],
      EventGroup: ['a(isvu)', 'ai', (events: [number, string][]) => (events.forEach(([id, event]) => this.#hear(id, event)), [])],
      AboutToShow: ['i', 'b', () => false],
      AboutToShowGroup: ['ai', 'aiai', () => [[], []]]
    }
  })

  /** Answers whether the panel has to read the menu again; one that looks as before is left alone under the user's pointer. */
  replace(items: readonly MenuItem[]): boolean {
    const looksTheSame = JSON.stringify(items.map(propertiesOf)) === JSON.stringify([...this.#items.values()].map(propertiesOf))
    if (!looksTheSame) {
      this.#formerItems = this.#items
      this.#lastId += items.length
      this.revision++
    }
    this.#items = new Map(items.map((item, index) => [this.#lastId - items.length + 1 + index, item]))
    return !looksTheSame
  }

  #layout(id: number): [number, Properties, Variant[]] {
    const children = id === ROOT ? [...this.#items.keys()] : []
    return [id, this.#properties(id), children.map((child) => new Variant(LAYOUT, this.#layout(child)))]
  }

  #find(id: number): MenuItem | undefined {
    return this.#items.get(id) ?? this.#formerItems.get(id)
  }

  #properties(id: number): Properties {
    return id === ROOT ? { 'children-display': new Variant('s', 'submenu') } : propertiesOf(this.#find(id) ?? { isVisible: false })
  }

  #hear(id: number, event: string): void {
    const item = this.#find(id)
    if (event !== 'clicked' || item?.isEnabled === false) return
    // After the panel has its answer: the click may end the connection.
    setImmediate(() => {
      try {
        item?.click?.()
      } catch (error) {
        app.emit('problem', 'An entry of the tray menu failed', error)
      }
    })
  }
}

function propertiesOf({ type, label = '', sublabel, icon, isEnabled = true, isVisible = true }: MenuItem): Properties {
  if (type === 'separator') return { type: new Variant('s', 'separator') }
  // A single underscore would mark the entry's key.
  const text = oneLine(sublabel ? `${label} · ${sublabel}` : label).replaceAll('_', '__')
  return {
    label: new Variant('s', text),
    enabled: new Variant('b', isEnabled && type !== 'header'),
    visible: new Variant('b', isVisible),
    ...(icon && { 'icon-data': new Variant('ay', icon.png) })
  }
}

/** A title comes from whoever sent the invitation, and the bus takes no text with a zero in it. */
export function oneLine(text: string): string {
  return text.replace(/\p{Cc}+/gu, ' ')
}
