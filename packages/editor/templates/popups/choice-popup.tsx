import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { SuggestionEntry } from '../../menus/suggestion/suggestion-list.tsx'
import { ButtonGroup } from '../../ui/primitives/button.tsx'
import { Card, CardBody } from '../../ui/primitives/card.tsx'
import { AnchoredPanel, SuggestionContentFrame } from './anchored-panel.tsx'
import { openPopupRoot, type PopupRoot } from './popup-root.ts'

/** How one kind of list looks and moves. */
export interface ChoiceList<Item> {
  className: string
  renderItem: (item: Item) => ReactNode
  /** The arrow keys go round, and do not stop at the ends. */
  wraps?: boolean
}

export interface Choices<Item> {
  items: Item[]
  command: (item: Item) => void
  getReferenceRect: () => DOMRect
  /** A host's own menu, in place of the list. */
  customContent?: ReactNode
}

/** A list beside the text, driven by keys that its owner hands on while the focus stays in the editor. */
export class ChoicePopup<Item> {
  readonly #list: ChoiceList<Item>
  #root?: PopupRoot
  #choices?: Choices<Item>
  #selectedIndex = 0

  constructor(list: ChoiceList<Item>) {
    this.#list = list
  }

  get itemCount(): number {
    return this.#choices?.items.length ?? 0
  }

  contains(node: Node): boolean {
    return this.#root?.element.contains(node) ?? false
  }

  show(owner: Element, choices: Choices<Item>, selectedIndex = this.#selectedIndex): void {
    this.#root ??= openPopupRoot(owner)
    this.#choices = choices
    this.#select(selectedIndex)
  }

  close(): void {
    this.#root?.close()
    this.#root = this.#choices = undefined
  }

  /** Answers whether the key was one of the list's. */
  handleKey({ key }: KeyboardEvent): boolean {
    const count = this.itemCount
    if (!this.#choices || count === 0) return false
    if (key === 'Enter') {
      const item = this.#choices.items[this.#selectedIndex]
      if (item !== undefined) this.#choices.command(item)
      return true
    }
    if (key !== 'ArrowDown' && key !== 'ArrowUp') return false
    const next = this.#selectedIndex + (key === 'ArrowDown' ? 1 : -1)
    this.#select(this.#list.wraps ? (next + count) % count : Math.max(0, Math.min(next, count - 1)))
    return true
  }

  #select(selectedIndex: number): void {
    if (!this.#choices) return
    this.#selectedIndex = selectedIndex
    const { items, command, getReferenceRect, customContent } = this.#choices

    this.#root?.draw(
      customContent ? (
        <SuggestionContentFrame getReferenceRect={getReferenceRect}>{customContent}</SuggestionContentFrame>
      ) : (
        <AnchoredPanel getReferenceRect={getReferenceRect} onMouseDown={(event) => event.preventDefault()}>
          <Card
            className={this.#list.className}
            role="listbox"
            aria-label={translate('pkg-editor:suggestionMenu.ariaLabel', 'Suggestions')}
          >
            <CardBody>
              {items.map((item, index) => (
                // Not on entering: a list that opens or scrolls under a resting pointer would take the selection from the keys.
                <ButtonGroup key={index} role="presentation" onMouseMove={() => index !== selectedIndex && this.#select(index)}>
                  <SuggestionEntry isSelected={index === selectedIndex} onSelect={() => command(item)}>
                    {this.#list.renderItem(item)}
                  </SuggestionEntry>
                </ButtonGroup>
              ))}
            </CardBody>
          </Card>
        </AnchoredPanel>
      )
    )
  }
}
