/*
 * The four hooks at the end each turn a target into an action definition and hand it to the shared
 * action or toggle unit, then return that unit with further names for some of its members. Every
 * definition spreads in the result of `lineAction`, which finds the table and its row or column
 * afresh on each call and passes them to the rules of that action. The rules compute an edited
 * table with the helpers from `table-edits` and give it to `changeTable`, along with the grid it
 * was made from.
 */
import type { Editor } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import { useActionUnit, useToggleUnit, type ActionDefinition, type ActionOptions, type ToggleOptions } from '../actions/action-unit.ts'
import { hasAnyExtension } from '../document/editor-abilities.ts'
import * as icons from '../ui/icons.ts'
import { changeTable, leaveSelectedCells } from './grid/change-table.ts'
import { withHeaderToggled, withLineMoved, withLinesInserted, withLinesRemoved } from './grid/table-edits.ts'
import { isHeaderLine, resolveTable, resolveOrientationIndex, type TableGrid, type TableLine } from './grid/table-grid.ts'

/** What is left out is taken from the selected cells. */
export interface TableTarget extends Partial<TableLine> {
  tablePos?: number
}

/**
 * By the time such a function is called, `line.index` is known to lie within `grid`, so the rules
 * below do no bounds checks of their own.
 */
type OnLine = (grid: TableGrid, line: TableLine, editor: Editor) => boolean

/** Makes an action's tests and its work out of what they are for one row or column. */
function lineAction({ orientation, index, tablePos }: TableTarget, rules: { canRun: OnLine; run: OnLine; isActive?: OnLine }) {
  // Grid and line are resolved at call time, not when the action is built, so that a test and a
  // later run both go by the document of that moment.
  const onLine = (act: OnLine) => (editor: Editor) => {
    const grid = resolveTable(editor.state, tablePos)
    // A target counts only if it has both an orientation and an index; with one of them missing,
    // the line comes wholly from the selection. The comparison with `undefined` lets index 0
    // through.
    const line = orientation && index !== undefined ? { orientation, index } : grid && resolveOrientationIndex(editor.state, grid)
    // In a table of three rows, a row index of 3 answers false here and the rule isn't called.
    return Boolean(grid && line && line.index >= 0 && line.index < grid.size[line.orientation] && act(grid, line, editor))
  }
  return {
    hidesInInlineCode: true,
    isInstalled: (editor: Editor) => hasAnyExtension(editor, 'table'),
    canRun: onLine(rules.canRun),
    run: onLine((grid, line, editor) => {
      // Before the change, so that its undo brings back this caret and not the selected cells.
      leaveSelectedCells(editor)
      // `grid` and `line` were resolved before the selected cells were left, so the line is still
      // the one those cells stood for.
      return rules.run(grid, line, editor)
    }),
    isActive: rules.isActive && onLine(rules.isActive)
  }
}

const HEADERS = {
  row: { label: translate('pkg-editor:useTableHeaderRowColumn.headerRow', 'Header row'), Icon: icons.TableHeaderRowIcon },
  column: { label: translate('pkg-editor:useTableHeaderRowColumn.headerColumn', 'Header column'), Icon: icons.TableHeaderColumnIcon }
}

const MOVES = {
  up: { label: translate('pkg-editor:useTableMoveRowColumn.moveRowUp', 'Move row up'), Icon: icons.ArrowUpIcon },
  down: { label: translate('pkg-editor:useTableMoveRowColumn.moveRowDown', 'Move row down'), Icon: icons.ArrowDownIcon },
  left: { label: translate('pkg-editor:useTableMoveRowColumn.moveColumnLeft', 'Move column left'), Icon: icons.ArrowLeftIcon },
  right: { label: translate('pkg-editor:useTableMoveRowColumn.moveColumnRight', 'Move column right'), Icon: icons.ArrowRightIcon }
}

const INSERTIONS = {
  above: { label: translate('pkg-editor:useTableAddRowColumn.insertRowAbove', 'Insert row above'), Icon: icons.AddRowTopIcon },
  below: { label: translate('pkg-editor:useTableAddRowColumn.insertRowBelow', 'Insert row below'), Icon: icons.AddRowBottomIcon },
  left: { label: translate('pkg-editor:useTableAddRowColumn.insertColumnLeft', 'Insert column left'), Icon: icons.AddColLeftIcon },
  right: { label: translate('pkg-editor:useTableAddRowColumn.insertColumnRight', 'Insert column right'), Icon: icons.AddColRightIcon }
}

const DELETE_LABELS = {
  row: translate('pkg-editor:useTableDeleteRowColumn.deleteRow', 'Delete row'),
  column: translate('pkg-editor:useTableDeleteRowColumn.deleteColumn', 'Delete column')
}

type Direction = keyof typeof MOVES
type Side = keyof typeof INSERTIONS

/**
 * True when the way runs along the line's axis: left and right go with columns, the others with
 * rows. For a row, `up` compares false with false and fits, while `left` compares true with false
 * and doesn't.
 */
const fits = (way: Direction | Side, { orientation }: TableLine) => (way === 'left' || way === 'right') === (orientation === 'column')

const headerAction = (target: TableTarget): ActionDefinition => ({
  ...HEADERS[target.orientation ?? 'row'],
  ...lineAction(target, {
    // Only the first row or column can become a header, which is why `run` passes on the
    // orientation without the index.
    canRun: (_, { index }) => index === 0,
    isActive: isHeaderLine,
    run: (grid, line, editor) => changeTable(editor, grid, withHeaderToggled(grid, line.orientation))
  })
})

function moveAction(target: TableTarget, direction: Direction): ActionDefinition {
  // Row 2 goes to 1 with `up` and to 3 with `down`. The result can fall outside the table, as -1
  // does for row 0.
  const destination = ({ index }: TableLine) => index + (direction === 'up' || direction === 'left' ? -1 : 1)
  return {
    ...MOVES[direction],
    failureText: 'Error moving table row/column:',
    ...lineAction(target, {
      // The move is computed here just to see whether it gives a table at all; `undefined` means
      // that it can't be made.
      canRun: (grid, line) =>
        fits(direction, line) && !isHeaderLine(grid, line) && withLineMoved(grid, line, destination(line)) !== undefined,
      // The last argument names the moved line by its new index, not by the one it had in `grid`.
      run: (grid, line, editor) =>
        changeTable(editor, grid, withLineMoved(grid, line, destination(line)), { ...line, index: destination(line) })
    })
  }
}

function insertAction(target: TableTarget, side: Side): ActionDefinition {
  const isBefore = side === 'above' || side === 'left'
  return {
    ...INSERTIONS[side],
    failureText: 'Error adding row/column:',
    ...lineAction(target, {
      // Nothing may go in front of a header line, as it would no longer be first. Inserting behind
      // it is allowed.
      canRun: (grid, line) => fits(side, line) && !(isBefore && isHeaderLine(grid, line)),
      run(grid, line, editor) {
        // The index that the new line will have: next to row 2, `above` gives 2 and pushes the old
        // row down, `below` gives 3.
        const added = { ...line, index: line.index + (isBefore ? 0 : 1) }
        return changeTable(editor, grid, withLinesInserted(grid, added), added)
      }
    })
  }
}

const deleteAction = (target: TableTarget): ActionDefinition => ({
  label: DELETE_LABELS[target.orientation ?? 'row'],
  Icon: icons.TrashIcon,
  failureText: 'Error deleting table row/column:',
  ...lineAction(target, {
    // The last remaining row or column can't be deleted, since a table needs at least one of each.
    canRun: (grid, { orientation }) => grid.size[orientation] > 1,
    run(grid, line, editor) {
      // One line fewer leaves `size - 2` as the highest index. Of three rows, deleting row 2 leads
      // to row 1, while deleting row 0 stays at 0, where the following row has moved up.
      const next = { ...line, index: Math.min(line.index, grid.size[line.orientation] - 2) }
      return changeTable(editor, grid, withLinesRemoved(grid, line), next)
    }
  })
})

type Options = ActionOptions & TableTarget

export function useTableHeaderRowColumn(options: Options & ToggleOptions) {
  const unit = useToggleUnit(headerAction(options), options)
  return { ...unit, canToggleHeader: unit.isAvailable }
}

export function useTableMoveRowColumn(options: Options & { direction: Direction; onMoved?: () => void }) {
  const unit = useActionUnit(moveAction(options, options.direction), { ...options, onDone: options.onMoved })
  return { ...unit, canMoveRowColumn: unit.isAvailable, handleMove: unit.handleAction }
}

export function useTableAddRowColumn(options: Options & { side: Side; onAdded?: () => void }) {
  const unit = useActionUnit(insertAction(options, options.side), { ...options, onDone: options.onAdded })
  return { ...unit, canAddRowColumn: unit.isAvailable, handleAdd: unit.handleAction }
}

export function useTableDeleteRowColumn(options: Options & { onDeleted?: () => void }) {
  const unit = useActionUnit(deleteAction(options), { ...options, onDone: options.onDeleted })
  return { ...unit, canDeleteRowColumn: unit.isAvailable, handleDelete: unit.handleAction }
}
