import { Fragment, type Node } from '@tiptap/pm/model'
import { addColSpan, removeColSpan } from '@tiptap/pm/tables'
import {
  across,
  countTrailingEmptyLines,
  covers,
  cutsMergedCell,
  isHeaderLine,
  spanOf,
  type PlacedCell,
  type TableGrid,
  type TableLine,
  type TableOrientation
} from './table-grid.ts'

// Every edit places cells on the grid anew. The framework's own commands count cells along a row, and go astray behind merged ones.

/** A table as it is to be: its cells, and the rows that will hold them. */
export interface TableLayout {
  cells: PlacedCell[]
  rows: readonly Node[]
  /** In a move: the table while the line is taken out. */
  meanwhile?: TableLayout
}

const numbersFrom = (first: number, count: number) => Array.from({ length: count }, (_, step) => first + step)

/** A merged cell that gains or loses `count` lines at this one. */
function stretched(cell: PlacedCell, { orientation, index }: TableLine, count: number): PlacedCell {
  const { type, attrs, content, marks } = cell.node
  const changeColumns = count > 0 ? addColSpan : removeColSpan
  const changed =
    orientation === 'row'
      ? { ...attrs, rowspan: attrs.rowspan + count }
      : changeColumns(attrs as Parameters<typeof addColSpan>[0], index - cell.column, Math.abs(count))
  return { ...cell, node: type.create(changed, content, marks) }
}

/** The first new line gets the number `line.index`. */
export function withLinesInserted(grid: TableGrid, line: TableLine, count = 1): TableLayout {
  const { orientation, index } = line
  const along = across(orientation)
  const { tableCell, tableHeader, tableRow } = grid.node.type.schema.nodes

  const cells = grid.cells.map((cell) => {
    if (cell[orientation] >= index) return { ...cell, [orientation]: cell[orientation] + count }
    return covers(cell, line) ? stretched(cell, line, count) : cell
  })
  const merged = cells.filter((cell) => covers(cell, line))

  for (const place of numbersFrom(0, grid.size[along])) {
    const crossing: TableLine = { orientation: along, index: place }
    if (merged.some((cell) => covers(cell, crossing))) continue
    // Under a lone header row, every column looks like a header.
    const isHeader = isHeaderLine(grid, crossing) && (grid.size[orientation] > 1 || !isHeaderLine(grid, { orientation, index: 0 }))
    for (const added of numbersFrom(index, count)) {
      cells.push({ node: (isHeader ? tableHeader : tableCell)!.createAndFill()!, row: place, column: place, [orientation]: added })
    }
  }

  const newRows = orientation === 'row' ? numbersFrom(0, count).map(() => tableRow!.create()) : []
  return { cells, rows: grid.node.children.toSpliced(index, 0, ...newRows) }
}

/** A merged cell that reaches beyond the removed lines keeps its content. The last line of a table stays. */
export function withLinesRemoved(grid: TableGrid, { orientation, index }: TableLine, count = 1): TableLayout | undefined {
  if (count < 1 || count >= grid.size[orientation]) return undefined

  const cells = grid.cells.flatMap((cell) => {
    const [start, span] = [cell[orientation], spanOf(cell, orientation)]
    const firstLost = Math.max(start, index)
    const lost = Math.min(start + span, index + count) - firstLost
    if (lost === span) return []
    const kept = lost > 0 ? stretched(cell, { orientation, index: firstLost }, -lost) : cell
    return { ...kept, [orientation]: start <= index ? start : Math.max(index, start - count) }
  })
  return { cells, rows: grid.node.children.toSpliced(index, orientation === 'row' ? count : 0) }
}

/** Adds lines at the end, or takes empty ones from there, to come as near to the count as it can. */
export function withLineCount(grid: TableGrid, orientation: TableOrientation, count: number): TableLayout | undefined {
  const size = grid.size[orientation]
  if (count > size) return withLinesInserted(grid, { orientation, index: size }, count - size)
  const removed = Math.min(size - Math.max(count, 1), countTrailingEmptyLines(grid, orientation))
  return withLinesRemoved(grid, { orientation, index: size - removed }, removed)
}

/** Refused where the line, its destination or a line between them would tear a merged cell apart. */
export function withLineMoved(grid: TableGrid, { orientation, index: from }: TableLine, to: number): TableLayout | undefined {
  const [first, last] = [Math.min(from, to), Math.max(from, to)]
  if (from === to || first < 0 || last >= grid.size[orientation]) return undefined
  if (numbersFrom(first, last - first + 1).some((index) => cutsMergedCell(grid, { orientation, index }))) return undefined

  const moved = (place: number) => (place === from ? to : place < first || place > last ? place : place + Math.sign(from - to))
  const rows = grid.node.children
  return {
    cells: grid.cells.map((cell) => ({ ...cell, [orientation]: moved(cell[orientation]) })),
    rows: orientation === 'row' ? rows.toSpliced(from, 1).toSpliced(to, 0, rows[from]!) : rows,
    meanwhile: withLinesRemoved(grid, { orientation, index: from })
  }
}

/** Toggles the first row or column. The corner stays a header while the other one needs it. */
export function withHeaderToggled(grid: TableGrid, orientation: TableOrientation): TableLayout {
  const along = across(orientation)
  const { tableCell, tableHeader } = grid.node.type.schema.nodes
  const type = isHeaderLine(grid, { orientation, index: 0 }) ? tableCell! : tableHeader!
  const keepsCorner = grid.size[orientation] > 1 && grid.size[along] > 1 && isHeaderLine(grid, { orientation: along, index: 0 })

  const cells = grid.cells.map((cell) => {
    const isChanged = cell[orientation] === 0 && !(keepsCorner && cell[along] === 0)
    return isChanged ? { ...cell, node: type.create(cell.node.attrs, cell.node.content, cell.node.marks) } : cell
  })
  return { cells, rows: grid.node.children }
}

export function buildTable(table: Node, { cells, rows }: TableLayout): Node {
  const ordered = cells.toSorted((one, other) => one.column - other.column)
  const filled = rows.map((row, index) => {
    const content = Fragment.from(ordered.filter((cell) => cell.row === index).map(({ node }) => node))
    // The shared document tells by a node's identity that it has not changed.
    return content.eq(row.content) ? row : row.copy(content)
  })
  return table.copy(Fragment.from(filled))
}
