import type { Editor } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Selection, TextSelection } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { shareStepByStep, withNamedBlocks } from '../../document/shared-blocks.ts'
import { buildTable, type TableLayout } from './table-edits.ts'
import { caretInCell, cellAt, gridOf, lineSelection, type TableGrid, type TableLine } from './table-grid.ts'

/** Puts the caret into the first of the selected cells. While they are selected, the next letter would delete the text of all. */
export function leaveSelectedCells({ state: { selection, tr }, view }: Editor): void {
  if (selection instanceof CellSelection) view.dispatch(tr.setSelection(caretInCell(selection.$anchorCell)))
}

/** Gives a table its new layout in one transaction, and puts the caret into a line of it. Without one, the selection stays with its cells. */
export function changeTable(
  { state, view, isEditable }: Editor,
  grid: TableGrid,
  layout: TableLayout | undefined,
  caretLine?: TableLine
): boolean {
  if (!layout || !isEditable) return false
  const changed = gridOf(buildTable(grid.node, layout), grid.pos)
  const end = grid.pos + grid.node.nodeSize
  const { tr } = state
  if (layout.meanwhile) tr.replaceWith(grid.pos, end, buildTable(grid.node, layout.meanwhile))
  tr.replaceWith(grid.pos, tr.mapping.map(end), changed.node)
  const named = withNamedBlocks(state, grid, changed.node)
  if (named !== changed.node) tr.replaceWith(grid.pos, grid.pos + named.nodeSize, named)

  if (caretLine) tr.setSelection(caretInCell(lineSelection(tr.doc, changed, caretLine).$anchorCell))
  else if (state.selection.from > grid.pos && state.selection.to < end)
    tr.setSelection(followCells(state.selection, layout, changed, tr.doc))
  view.dispatch(shareStepByStep(tr))
  return true
}

function followCells(selection: Selection, { cells }: TableLayout, changed: TableGrid, doc: Node): Selection {
  function follow({ pos }: ResolvedPos): number | undefined {
    const cell = cells.find((cell) => cell.pos !== undefined && pos >= cell.pos && pos < cell.pos + cell.node.nodeSize)
    return cell && cellAt(changed, cell.row, cell.column)!.pos! + pos - cell.pos!
  }

  const isOfCells = selection instanceof CellSelection
  const [anchor, head] = (isOfCells ? [selection.$anchorCell, selection.$headCell] : [selection.$anchor, selection.$head]).map(follow)
  if (anchor === undefined || head === undefined) return Selection.near(doc.resolve(changed.pos + 1))
  return isOfCells ? CellSelection.create(doc, anchor, head) : TextSelection.between(doc.resolve(anchor), doc.resolve(head))
}
