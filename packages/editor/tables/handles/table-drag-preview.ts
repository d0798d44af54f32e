import type { EditorView } from '@tiptap/pm/view'
import { getRowOrColumnCells, type TableGrid, type TableLine } from '../grid/table-grid.ts'
import { elementOf } from '../table-elements.ts'

/** A copy of a row or column for the pointer to carry. It stands in the page, out of sight, until its caller removes it. */
export function buildTableDragPreview(view: EditorView, grid: TableGrid, line: TableLine): HTMLElement {
  const table = document.createElement('table')
  let row: HTMLTableRowElement | undefined
  for (const cell of getRowOrColumnCells(grid, line)) {
    const source = elementOf(view, cell)
    const copy = Object.assign(source.cloneNode(true) as HTMLTableCellElement, { className: '', colSpan: 1, rowSpan: 1 })
    Object.assign(copy.style, { width: `${source.offsetWidth}px`, height: `${source.offsetHeight}px` })
    if (!row || line.orientation === 'column') row = table.insertRow()
    row.append(copy)
  }

  // With the editor's class, the copy looks as the cells do.
  const preview = Object.assign(document.createElement('div'), { className: 'note-canvas-editor editor-table-drag-preview' })
  preview.style.maxWidth = `${view.dom.clientWidth}px`
  table.style.width = 'auto'
  preview.append(table)
  return document.body.appendChild(preview)
}
