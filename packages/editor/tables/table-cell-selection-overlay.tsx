/*
 * Draws a frame over the selected cells, or over the cell with the caret, inside a layer that
 * belongs to the table's own DOM. `measure` turns the selection into a rectangle after each
 * transaction or resize, and the frame is rendered from that state through a portal. Pressing a
 * corner stores the opposite one as a fixed grid place; each mouse move then dispatches a new cell
 * selection, whose transaction leads to the next measurement.
 */
import type { Editor } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { cellAround, CellSelection } from '@tiptap/pm/tables'
import { useEditorState } from '@tiptap/react'
import { useEffect, useState, type ComponentType, type MouseEvent as ReactMouseEvent } from 'react'
import { createPortal } from 'react-dom'
import { cellAt, gridOf, spanOf } from './grid/table-grid.ts'
import { bodyOf, getCellPositionFromDom, getTableFromDom, layerOf, rectWithin, findTableTarget } from './table-elements.ts'

const CORNERS = ['tl', 'tr', 'bl', 'br'] as const
type Corner = (typeof CORNERS)[number]

/** The selected cells, or the one that holds the caret. */
function outlinedCells({ selection }: EditorState): CellSelection | null {
  if (selection instanceof CellSelection) return selection
  const $cell = cellAround(selection.$anchor)
  // This selection serves as a description of the one cell and isn't dispatched, so the caret
  // stays where it is. Outside a table there is no cell and the answer is null.
  return $cell && new CellSelection($cell)
}

function measure({ view, state }: Editor): { layer: HTMLElement; rect: DOMRect } | undefined {
  const cells: Element[] = []
  outlinedCells(state)?.forEachCell((_, pos) => cells.push(view.nodeDOM(pos) as Element))
  const wrapper = findTableTarget(cells[0] ?? null)
  if (!wrapper) return undefined

  const rects = cells.map((cell) => cell.getBoundingClientRect())
  // The cells are taken together as one bounding box, from the smallest left and top to the
  // largest right and bottom.
  const [left, top] = [Math.min(...rects.map(({ left }) => left)), Math.min(...rects.map(({ top }) => top))]
  const [right, bottom] = [Math.max(...rects.map(({ right }) => right)), Math.max(...rects.map(({ bottom }) => bottom))]
  const layer = layerOf(wrapper, 'table-selection-overlay-container')
  return { layer, rect: rectWithin(layer, new DOMRect(left, top, right - left, bottom - top)) }
}

/** The grid place that stays fixed while this corner is dragged. */
function oppositeCorner(state: EditorState, corner: Corner): [row: number, column: number] | undefined {
  const cells = outlinedCells(state)
  if (!cells) return undefined
  // `$anchorCell` points into a row just before the cell, so one level further out, at depth -1,
  // is the table.
  const grid = gridOf(cells.$anchorCell.node(-1), cells.$anchorCell.before(-1))
  // If anchor and head are the same cell, this holds one entry, which then supplies both edges.
  const ends = grid.cells.filter(({ pos }) => pos === cells.$anchorCell.pos || pos === cells.$headCell.pos)
  // The far edge counts spans: a cell that starts at row 1 and covers two rows ends at 1 + 2 - 1 =
  // 2.
  const edge = (orientation: 'row' | 'column', isFar: boolean) =>
    isFar
      ? Math.max(...ends.map((cell) => cell[orientation] + spanOf(cell, orientation) - 1))
      : Math.min(...ends.map((cell) => cell[orientation]))
  // For cells from row 1, column 1 to row 2, column 3, dragging `tl` keeps [2, 3] in place, and
  // dragging `br` keeps [1, 1].
  return [edge('row', corner.startsWith('t')), edge('column', corner.endsWith('l'))]
}

interface OverlayProps {
  editor: Editor
  showResizeHandles?: boolean
  /** Drawn inside the outline. */
  cellMenu?: ComponentType<{
    editor: Editor
    onOpenChange: (open: boolean) => void
    onResizeStart: (corner: Corner) => (event: ReactMouseEvent) => void
  }>
  onMenuOpenChange?: (open: boolean) => void
}

/** Outlines the cells that hold the selection. A corner of the outline can be dragged to select others. */
export function TableCellSelectionOverlay(props: OverlayProps) {
  const isInTable = useEditorState({ editor: props.editor, selector: () => outlinedCells(props.editor.state) !== null })
  return isInTable && <Outline {...props} />
}

function Outline({ editor, showResizeHandles = true, cellMenu: CellMenu, onMenuOpenChange }: OverlayProps) {
  const [outline, setOutline] = useState<ReturnType<typeof measure>>()
  const [drag, setDrag] = useState<{ corner: Corner; anchor: [number, number] }>()
  const [menuOpen, setMenuOpen] = useState(false)
  // Null until the first measurement. Once it is found, the effect below runs again and can
  // observe the table's elements.
  const wrapper = findTableTarget(outline?.layer ?? null)

  useEffect(() => {
    let frame = 0
    const update = () => {
      // Several transactions before the next frame replace each other's request and cost one
      // measurement.
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => setOutline(editor.isDestroyed ? undefined : measure(editor)))
    }
    // A column that is being resized changes no state until it is let go.
    const resizes = new ResizeObserver(update)
    if (wrapper) for (const element of [bodyOf(wrapper), ...(bodyOf(wrapper).firstElementChild?.children ?? [])]) resizes.observe(element)
    editor.on('transaction', update)
    update()
    return () => {
      cancelAnimationFrame(frame)
      resizes.disconnect()
      editor.off('transaction', update)
    }
  }, [editor, wrapper])

  useEffect(() => {
    if (!drag || !wrapper) return
    const { view } = editor
    const follow = ({ x, y }: MouseEvent) => {
      // Read anew on each move, as the document can change during a drag. The anchor is therefore
      // kept as row and column, not as a document position.
      const grid = getTableFromDom(view, wrapper)
      const [anchor, head] = grid ? [cellAt(grid, ...drag.anchor), getCellPositionFromDom(view, wrapper, grid, x, y)] : []
      if (anchor && head) view.dispatch(view.state.tr.setSelection(CellSelection.create(view.state.doc, anchor.pos!, head.pos)))
    }
    // The controller itself serves as the listener options, because it has a `signal` property.
    // One abort removes both listeners.
    const listening = new AbortController()
    window.addEventListener('mousemove', follow, listening)
    window.addEventListener('mouseup', () => setDrag(undefined), listening)
    return () => listening.abort()
  }, [editor, wrapper, drag])

  if (!outline) return null
  const { left, top, width, height } = outline.rect

  const onResizeStart = (corner: Corner) => (event: ReactMouseEvent) => {
    // The host's menu gets this same function, so the checks on the grips and the open menu apply
    // to its drags too.
    const anchor = showResizeHandles && !menuOpen && oppositeCorner(editor.state, corner)
    if (!anchor) return
    // Keeps the browser from starting a text selection of its own.
    event.preventDefault()
    setDrag({ corner, anchor })
  }

  function onOpenChange(open: boolean) {
    setMenuOpen(open)
    onMenuOpenChange?.(open)
  }

  return createPortal(
    <div className="editor-table-selection-overlay" style={{ left, top, width, height }}>
      {showResizeHandles &&
        CORNERS.map((corner) => (
          <div
            key={corner}
            data-corner={corner}
            style={menuOpen ? { opacity: 0.3, pointerEvents: 'none' } : { opacity: drag && drag.corner !== corner ? 0.5 : 1 }}
            onMouseDown={onResizeStart(corner)}
          />
        ))}
      {CellMenu && <CellMenu {...{ editor, onOpenChange, onResizeStart }} />}
    </div>,
    outline.layer
  )
}
