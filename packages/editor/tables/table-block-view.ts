import { TableView } from '@tiptap/extension-table'
import type { Node } from '@tiptap/pm/model'
import type { ViewMutationRecord } from '@tiptap/pm/view'

const divOfClass = (className: string) => Object.assign(document.createElement('div'), { className })

/** A table as a block, with a container beside it for its handles and one for the overlay of selected cells. */
export class TableBlockView extends TableView {
  readonly #tableContainer = divOfClass('table-container')
  readonly #layers = ['table-controls', 'table-selection-overlay-container'].map(divOfClass)

  constructor(node: Node, cellMinWidth: number, attributes: Record<string, unknown>) {
    super(node, cellMinWidth)
    const wrapper = this.dom
    for (const layer of this.#layers) layer.contentEditable = 'false'
    this.#tableContainer.append(this.table)
    wrapper.append(this.#tableContainer, ...this.#layers)

    this.dom = document.createElement('div')
    this.dom.dataset.contentType = 'table'
    for (const [name, value] of Object.entries(attributes)) {
      if (name !== 'class' && (typeof value === 'string' || typeof value === 'number')) this.dom.setAttribute(name, String(value))
    }
    this.dom.append(wrapper)
  }

  /** The editor would pack the selected text into the drag of a handle. */
  stopEvent({ target }: Event): boolean {
    return this.#layers.some((layer) => layer.contains(target as Element))
  }

  override ignoreMutation(mutation: ViewMutationRecord): boolean {
    return !this.#tableContainer.contains(mutation.target) || super.ignoreMutation(mutation)
  }
}
