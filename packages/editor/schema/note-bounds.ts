import { XmlElement, XmlText, type XmlFragment } from 'yjs'

/** As many letters as the browser lays out in about a second, be it all line breaks. No text of one block needs more. */
export const MAX_LAID_OUT = 100_000

const MAX_DEPTH = 100
const MAX_SPAN = 1000
/** How many places of a table may have no cell of their own. The editor fills each gap with a cell. */
const MAX_SPARE_PLACES = 4000

/** How many columns and rows a cell says that it covers. */
export type CellSpans = [columns: unknown, rows: unknown]

/** Whether a table's cells, row by row, ask for a grid that no table needs. A handful of them can ask for millions of places. */
export function isOversizedTable(rows: readonly (readonly CellSpans[])[]): boolean {
  const widths = rows.map(() => 0)
  for (const [index, row] of rows.entries()) {
    for (const [columns, height] of row) {
      if (!isSpan(columns) || !isSpan(height)) return true
      for (let covered = index; covered < Math.min(index + height, rows.length); covered++) widths[covered]! += columns
    }
  }
  const places = widths.reduce((widest, width) => Math.max(widest, width), 0) * rows.length
  return places > 2 * rows.flat().length + MAX_SPARE_PLACES
}

const isSpan = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 1 && Number(value) <= MAX_SPAN

/** Whether an editor would fail on a shared note, or hold the window up with it for long. */
export function isBeyondBounds(parent: XmlFragment, depth = 0): boolean {
  return parent.toArray().some((child) => {
    if (child instanceof XmlText) return child.length > MAX_LAID_OUT
    if (!(child instanceof XmlElement)) return false
    const isOversized = depth === MAX_DEPTH || (child.nodeName === 'table' && isOversizedTable(spansIn(child)))
    return isOversized || isBeyondBounds(child, depth + 1)
  })
}

const elementsIn = (parent: XmlFragment) => parent.toArray().filter((child) => child instanceof XmlElement)

const spansIn = (table: XmlElement) =>
  elementsIn(table).map((row) =>
    elementsIn(row).map((cell): CellSpans => {
      const { colspan = 1, rowspan = 1 }: { colspan?: unknown; rowspan?: unknown } = cell.getAttributes()
      return [colspan, rowspan]
    })
  )
