import type { EditorView } from '@tiptap/pm/view'
import { gridOf, type PlacedCell, type TableGrid } from './grid/table-grid.ts'

/** The element that holds a table and the layers of its controls. */
export const findTableTarget = (target: EventTarget | null) =>
  target instanceof Element ? target.closest<HTMLElement>('.tableWrapper') : null

export const bodyOf = (wrapper: Element) => wrapper.querySelector('tbody')!

export const layerOf = (wrapper: Element, name: 'table-controls' | 'table-selection-overlay-container') =>
  wrapper.querySelector<HTMLElement>(`:scope > .${name}`)!

/** The table that a wrapper shows now, wherever edits have moved it. */
export function getTableFromDom(view: EditorView, wrapper: Element): TableGrid | undefined {
  if (!view.dom.contains(wrapper)) return undefined
  const $inside = view.state.doc.resolve(view.posAtDOM(bodyOf(wrapper), 0))
  return $inside.parent.type.name === 'table' ? gridOf($inside.parent, $inside.before()) : undefined
}

export const elementOf = (view: EditorView, { pos }: PlacedCell) => view.nodeDOM(pos!) as HTMLElement

/** The table's own cell at a point, also where a control or an inner table lies over it. */
export function getCellPositionFromDom(view: EditorView, wrapper: Element, grid: TableGrid, x: number, y: number): PlacedCell | undefined {
  const element = document.elementsFromPoint(x, y).find((element) => element.matches('td, th') && findTableTarget(element) === wrapper)
  const pos = element && view.posAtDOM(element, 0) - 1
  return grid.cells.find((cell) => cell.pos === pos)
}

/** A rectangle of the viewport as it lies in a layer, with which it then scrolls. */
export function rectWithin(layer: Element, { x, y, width, height }: DOMRect): DOMRect {
  const origin = layer.getBoundingClientRect()
  return new DOMRect(x - origin.x, y - origin.y, width, height)
}
