/*
 * Draws the bars at the end of the hovered table that add rows or columns, and takes their clicks
 * and drags. Which bars show, and where, comes from the shared handle state. A press stores its
 * starting point, which starts an effect that freezes the handles and follows the pointer across
 * the window until release. Each move turns the distance travelled into a number of lines and
 * changes the table by what is still missing.
 */
import type { Editor } from '@tiptap/core'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { PlusSmallIcon } from '../../ui/icons.ts'
import { joinClassNames } from '../../ui/join-class-names.ts'
import { changeTable } from '../grid/change-table.ts'
import { withLineCount } from '../grid/table-edits.ts'
import type { TableOrientation } from '../grid/table-grid.ts'
import { activeTableHandlesView, useTableHandleState } from './table-handle-extension.ts'

/**
 * `axis` names the mouse coordinate that a drag is measured by, and `step` is the travel in pixels
 * that stands for one line.
 */
const BARS = {
  row: { label: translate('pkg-editor:tableExtendRowColumnButton.addOrRemoveRows', 'Add or remove rows'), axis: 'clientY', step: 40 },
  column: {
    label: translate('pkg-editor:tableExtendRowColumnButton.addOrRemoveColumns', 'Add or remove columns'),
    axis: 'clientX',
    step: 120
  }
} as const

/** A hand that clicks moves less than this. */
const DRAG_THRESHOLD = 4

interface BarsProps {
  editor: Editor
  onMouseDown?: () => void
  onMouseUp?: () => void
}

/** The bars below and beside the hovered table. */
export function TableExtendRowColumnButtons(props: BarsProps) {
  const state = useTableHandleState(props.editor)
  if (!state || state.menuLine || state.draggingState) return null

  return createPortal(
    (['row', 'column'] as const)
      .filter((orientation) => state.extendable[orientation])
      .map((orientation) => (
        <TableExtendRowColumnButton key={orientation} {...props} orientation={orientation} table={state.referencePosTable} />
      )),
    state.widgetContainer
  )
}

/**
 * Takes the grid from the view at each call, so that a change builds on the table as the view last
 * read it. A negative count asks for fewer lines.
 */
function growBy(editor: Editor, orientation: TableOrientation, count: number): void {
  const grid = activeTableHandlesView(editor)?.state?.grid
  if (grid) changeTable(editor, grid, withLineCount(grid, orientation, grid.size[orientation] + count))
}

const lineCount = (editor: Editor, orientation: TableOrientation) => activeTableHandlesView(editor)?.state?.grid.size[orientation] ?? 0

/** A click adds a line. A drag adds lines, or takes empty ones away. */
function TableExtendRowColumnButton({
  editor,
  orientation,
  table,
  onMouseDown,
  onMouseUp
}: BarsProps & { orientation: TableOrientation; table: DOMRect }) {
  const { label, axis, step } = BARS[orientation]
  const [pressedAt, setPressedAt] = useState<number>()
  // Tells the click that ends a drag from a plain one, which adds a line. A click from the
  // keyboard has a `detail` of 0 and adds a line whatever this says.
  const hasMoved = useRef(false)
  // As an effect event, it calls the latest `onMouseUp` without making the effect below start
  // again, which would set `added` back to 0 in mid-drag.
  const release = useEffectEvent(() => {
    setPressedAt(undefined)
    onMouseUp?.()
  })

  useEffect(() => {
    if (pressedAt === undefined) return
    // Only the bar's own work is counted, so that it never takes back a colleague's line.
    let added = 0
    function follow(event: MouseEvent) {
      const travel = event[axis] - pressedAt!
      // Stays true once set, so a drag that returns to its start does not end as a click.
      hasMoved.current ||= Math.abs(travel) >= DRAG_THRESHOLD
      const before = lineCount(editor, orientation)
      // Asks for the difference from what this drag has added so far. With a step of 40, a travel
      // of 90 rounds to 2 lines, so with 1 added it asks for 1 more. Back at 10 it rounds to 0 and
      // asks for 2 fewer.
      growBy(editor, orientation, Math.round(travel / step) - added)
      // Measured rather than assumed, since the table may change by less than was asked.
      added += lineCount(editor, orientation) - before
    }

    // The controller itself serves as the listener options, because it has a `signal` property.
    const listening = new AbortController()
    window.addEventListener('mousemove', follow, listening)
    window.addEventListener('mouseup', () => release(), listening)
    // While frozen, the view ignores mouse moves, which could otherwise hide this bar under the
    // drag.
    editor.commands.freezeHandles()
    // Runs on release, and also when the bar is unmounted in mid-drag.
    return () => {
      listening.abort()
      if (!editor.isDestroyed) editor.commands.unfreezeHandles()
    }
  }, [editor, orientation, axis, step, pressedAt])

  return (
    <button
      type="button"
      className={joinClassNames(
        'editor-table-extend-row-column-button',
        `editor-table-${orientation}-end-add-remove`,
        pressedAt !== undefined && 'editing'
      )}
      style={
        orientation === 'row'
          ? { left: table.left, top: table.bottom, width: table.width }
          : { left: table.right, top: table.top, height: table.height }
      }
      aria-label={label}
      onMouseDown={(event) => {
        if (event.button !== 0) return
        // The caret stays in the note.
        event.preventDefault()
        hasMoved.current = false
        setPressedAt(event[axis])
        onMouseDown?.()
      }}
      onClick={({ detail }) => (detail === 0 || !hasMoved.current) && growBy(editor, orientation, 1)}
    >
      <PlusSmallIcon className="editor-button-icon" />
    </button>
  )
}
