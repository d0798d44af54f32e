/*
 * Reads a table node into a grid that lists each cell once, with the first row and column it
 * covers, and answers questions about rows and columns from it. `resolveTable` finds the table and
 * `gridOf` builds the grid, which the other helpers take as input. A grid is a snapshot: its nodes
 * and positions fit the document it was read from, so it has to be read again after a change, and
 * `holdsSameLine` can then compare the two. `lineSelection` turns a line into a cell selection,
 * and `resolveOrientationIndex` reads a line back out of one.
 */
import { findParentNodeClosestToPos } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { CellSelection, TableMap } from '@tiptap/pm/tables'
import { caretBehindText } from '../../document/move-selection.ts'

export type TableOrientation = 'row' | 'column'

/** A row or a column, by its place in the grid. A merged cell covers several places. */
export interface TableLine {
  orientation: TableOrientation
  index: number
}

/** A cell and the first row and column that it covers. */
export interface PlacedCell extends Record<TableOrientation, number> {
  node: Node
  /** Where it stands in the document, unless it is new. */
  pos?: number
}

export interface TableGrid {
  node: Node
  pos: number
  map: TableMap
  size: Record<TableOrientation, number>
  cells: PlacedCell[]
}

export const across = (orientation: TableOrientation) => (orientation === 'row' ? 'column' : 'row')

/**
 * Counts how many lines of the given orientation the cell reaches over, so a row asks for
 * `rowspan`.
 */
export const spanOf = ({ node }: PlacedCell, orientation: TableOrientation): number =>
  node.attrs[orientation === 'row' ? 'rowspan' : 'colspan']

/**
 * The end is exclusive: a cell in row 1 with a rowspan of 2 covers rows 1 and 2, but not 3.
 */
export function covers(cell: PlacedCell, { orientation, index }: TableLine): boolean {
  return cell[orientation] <= index && index < cell[orientation] + spanOf(cell, orientation)
}

export function gridOf(node: Node, pos: number): TableGrid {
  const map = TableMap.get(node)
  // A merged cell fills several slots with the same offset. The list is reversed because a Map
  // keeps the last value set, which leaves the cell's first slot. In a table of width 3, a cell in
  // slots 4 and 5 keeps 4, and 4 % 3 gives column 1.
  const firstSlots = new Map(map.map.map((offset, slot) => [offset, slot] as const).toReversed())
  const cells: PlacedCell[] = []
  node.forEach((rowNode, rowOffset, row) =>
    rowNode.forEach((cell, cellOffset) => {
      // Counted from the start of the table's content, as in the map. The 1 steps over the row's
      // opening token, and the one added to `pos` below steps over the table's.
      const offset = rowOffset + 1 + cellOffset
      cells.push({ node: cell, pos: pos + 1 + offset, row, column: (firstSlots.get(offset) ?? 0) % map.width })
    })
  )
  return { node, pos, map, size: { row: map.height, column: map.width }, cells }
}

/** The table at a position, or, without one, the table around the selection. */
export function resolveTable({ doc, selection }: EditorState, tablePos?: number): TableGrid | undefined {
  const pos = tablePos ?? findParentNodeClosestToPos(selection.$from, ({ type }) => type.name === 'table')?.pos
  // A position that is given may be out of date, so it may lie past the end or at a node that is
  // no table. Both give undefined.
  const node = pos !== undefined && pos < doc.content.size ? doc.nodeAt(pos) : null
  return node?.type.name === 'table' ? gridOf(node, pos!) : undefined
}

export const getRowOrColumnCells = ({ cells }: TableGrid, line: TableLine) => cells.filter((cell) => covers(cell, line))

export function cellAt({ cells }: TableGrid, row: number, column: number): PlacedCell | undefined {
  return cells.find((cell) => covers(cell, { orientation: 'row', index: row }) && covers(cell, { orientation: 'column', index: column }))
}

export const isHeaderLine = (grid: TableGrid, line: TableLine) =>
  getRowOrColumnCells(grid, line).every(({ node }) => node.type.name === 'tableHeader')

export const cutsMergedCell = (grid: TableGrid, line: TableLine) =>
  getRowOrColumnCells(grid, line).some((cell) => spanOf(cell, line.orientation) > 1)

/** Whether a line's number still means the same cells after the table has changed. */
export function holdsSameLine(before: TableGrid, after: TableGrid, line: TableLine): boolean {
  // Compares the content of the cells, not their positions, so an edit elsewhere in the document
  // or in another line passes. Typing in the line itself does not.
  const [was, is] = [getRowOrColumnCells(before, line), getRowOrColumnCells(after, line)]
  const isSameSize = before.size.row === after.size.row && before.size.column === after.size.column
  return isSameSize && was.length === is.length && was.every(({ node }, index) => node.eq(is[index]!.node))
}

function isCellEmpty({ node }: PlacedCell): boolean {
  let isEmpty = true
  node.descendants((inner) => {
    // Text of nothing but spaces counts as empty, while a leaf that is not text, such as an image,
    // counts as content. An empty paragraph is no leaf, as it could hold text.
    if (inner.isText ? inner.textContent.trim() : inner.isLeaf) isEmpty = false
  })
  return isEmpty
}

export function countTrailingEmptyLines(grid: TableGrid, orientation: TableOrientation): number {
  // The end of the last line that a filled cell reaches. In a table of 5 rows whose last filled
  // cell covers rows 1 and 2, this is 3, which leaves 2 empty rows. Without filled cells it is 0,
  // and the whole size is returned.
  const filledUpTo = grid.cells
    .filter((cell) => !isCellEmpty(cell))
    .reduce((end, cell) => Math.max(end, cell[orientation] + spanOf(cell, orientation)), 0)
  return grid.size[orientation] - filledUpTo
}

export function lineSelection(doc: Node, grid: TableGrid, line: TableLine): CellSelection {
  const along = across(line.orientation)
  // Document order is not enough. A cell that reaches down from the row above comes first there,
  // even if it stands in the last column, and the selection would then start at the wrong end.
  const cells = getRowOrColumnCells(grid, line).toSorted((one, other) => one[along] - other[along])
  return CellSelection.create(doc, cells[0]!.pos!, cells.at(-1)!.pos)
}

/** The caret behind the text of a cell. */
export const caretInCell = ({ doc, pos, nodeAfter: cell }: ResolvedPos) => caretBehindText(doc.resolve(pos + cell!.nodeSize - 1))

/** The one row or column that the selected cells lie in. A single cell counts as its row. */
export function resolveOrientationIndex({ selection }: EditorState, { map, pos }: TableGrid): TableLine | undefined {
  // The anchor cell's grandparent is its table, whose content starts at `pos + 1`. A selection in
  // another table is turned away here.
  if (!(selection instanceof CellSelection) || selection.$anchorCell.start(-1) !== pos + 1) return undefined
  const { top, bottom, left, right } = map.rectBetween(selection.$anchorCell.pos - pos - 1, selection.$headCell.pos - pos - 1)
  // Measures the rectangle around the selection, which need not fill the line: two neighbouring
  // cells of a row also give that row. One cell with a rowspan of 2 is two rows high and gives its
  // column.
  if (bottom - top === 1) return { orientation: 'row', index: top }
  return right - left === 1 ? { orientation: 'column', index: left } : undefined
}
