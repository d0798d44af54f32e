/*
 * Places the row and column handles at the edges of the hovered table, inside its widget
 * container. The shared state decides which handles exist, and `placeHandle` turns its rectangles
 * into styles.
 */
import type { Editor } from '@tiptap/core'
import type { CSSProperties } from 'react'
import { createPortal } from 'react-dom'
import type { TableOrientation } from '../grid/table-grid.ts'
import { useTableHandleState } from './table-handle-extension.ts'
import { TableHandleMenu } from './table-handle-menu.tsx'
import type { TableHandleState } from './table-handles-view.ts'

/**
 * A replacement button has to accept the same props as the standard one.
 */
type Handle = typeof TableHandleMenu

/** The handles of the hovered cell's row and column. While one is in use, the other is away. */
export function TableHandle({
  editor,
  rowButton = TableHandleMenu,
  columnButton = TableHandleMenu
}: {
  editor: Editor
  rowButton?: Handle
  columnButton?: Handle
}) {
  const state = useTableHandleState(editor)
  if (!state?.hovered) return null

  const { grid, hovered, menuLine, draggingState, widgetContainer } = state
  // A held line comes from the state, not from the hovered cell, which changes during a drag. As
  // it is the sole handle then, `isOpen` and `isDragging` can be read from the state as a whole.
  const held = menuLine ?? draggingState
  const lines = held ? [held] : (['row', 'column'] as const).map((orientation) => ({ orientation, index: hovered[orientation] }))

  return createPortal(
    lines.map(({ orientation, index }) => {
      const Button = orientation === 'row' ? rowButton : columnButton
      return (
        <Button
          key={orientation}
          {...{ editor, orientation, index }}
          tablePos={grid.pos}
          isOpen={menuLine !== undefined}
          isDragging={draggingState !== undefined}
          style={placeHandle(orientation, state)}
        />
      )
    }),
    widgetContainer
  )
}

/** On the table's edge, as long as the cell. The style sheet moves it out from there. */
function placeHandle(
  orientation: TableOrientation,
  { referencePosTable: table, referencePosCell: cell = table, draggingState }: TableHandleState
): CSSProperties {
  const dragged = draggingState && draggingState.mousePos + draggingState.initialOffset
  // A dragged handle follows the pointer but stays beside the table. With edges at 100 and 300 and
  // a cell 40 high, a start of 290 becomes 260.
  const within = (start: number, least: number, most: number) => Math.max(least, Math.min(dragged ?? start, most))
  return orientation === 'row'
    ? { left: table.left, top: within(cell.top, table.top, table.bottom - cell.height), height: cell.height }
    : { top: table.top, left: within(cell.left, table.left, table.right - cell.width), width: cell.width }
}
