/*
 * Decides when the table handles show, where they stand and what a drag does. Mouse moves find the
 * table and cell under the pointer, `#show` measures them, and `#emitUpdate` stores the new state
 * and announces it. An open menu, a drag or `menuFrozen` stops mouse moves from changing that
 * state. A drag runs from `beginTableHandleDrag` through the document's `dragover` events to a
 * drop or `endTableHandleDrag`. Document changes arrive through `update`, which reads the table
 * again or hides the handles.
 */
import type { Editor } from '@tiptap/core'
import { Selection, type EditorState, type PluginView } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { changeTable } from '../grid/change-table.ts'
import { withLineMoved } from '../grid/table-edits.ts'
import { cellAt, holdsSameLine, lineSelection, type TableGrid, type TableLine, type TableOrientation } from '../grid/table-grid.ts'
import { bodyOf, getCellPositionFromDom, elementOf, getTableFromDom, layerOf, rectWithin, findTableTarget } from '../table-elements.ts'
import { buildTableDragPreview } from './table-drag-preview.ts'

/** Where the handles of the hovered table belong. Its rectangles are measured within `widgetContainer`. */
export interface TableHandleState {
  grid: TableGrid
  widgetContainer: HTMLElement
  referencePosTable: DOMRect
  referencePosCell?: DOMRect
  /** The grid place of the hovered cell. */
  hovered?: Record<TableOrientation, number>
  /** Whether the bar that adds rows, or columns, shows. */
  extendable: Record<TableOrientation, boolean>
  /** The line whose menu is open. */
  menuLine?: TableLine
  /**
   * Its `index` stays that of the line picked up, while `hovered` tells where it would land.
   */
  draggingState?: TableDraggingState
}

export interface TableDraggingState extends TableLine {
  /** Where the pointer is along the drag's axis. */
  mousePos: number
  /** From there to where the handle begins, as it was grabbed. */
  initialOffset: number
}

/**
 * The part of the state that callers of `#show` choose. The rest is measured from the page.
 */
type Hover = Pick<TableHandleState, 'hovered' | 'extendable' | 'menuLine' | 'draggingState'>

/** How far beside a table the pointer brings up its bars. */
const BAR_REACH = 20

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** Follows the pointer over the tables of one editor, and carries the drag of a row or column. */
export class TableHandlesView implements PluginView {
  state: TableHandleState | undefined
  /** While something is held, the handles stay where they are. */
  menuFrozen = false
  /**
   * True from a press in the editor outside the widgets, as when text is being selected, and keeps
   * the handles hidden until a mouse event reports no button held.
   */
  #isPressedInText = false
  readonly #editor: Editor
  readonly #editorView: EditorView
  /**
   * One signal ends the listeners on the editor, window and document together.
   */
  readonly #listening = new AbortController()

  constructor(editor: Editor, view: EditorView) {
    this.#editor = editor
    this.#editorView = view
    const { signal } = this.#listening
    for (const type of ['mousemove', 'mouseleave'] as const)
      view.dom.addEventListener(type, (event) => this.#mouseMoveHandler(event), { signal })
    view.dom.addEventListener(
      'mousedown',
      ({ target }) => (this.#isPressedInText = !this.state?.widgetContainer.contains(target as Node)),
      { signal }
    )
    // A release inside the editor is handled like a move, so the handles can return without
    // waiting for the next one.
    window.addEventListener('mouseup', (event) => view.dom.contains(event.target as Node) && this.#mouseMoveHandler(event), { signal })
    // Ahead of the editor, which would take the drag for one of text.
    document.addEventListener('dragover', (event) => this.#dragOverHandler(event), { signal, capture: true })
    document.addEventListener('drop', (event) => this.#dropHandler(event), { signal, capture: true })
  }

  update(view: EditorView, before: EditorState): void {
    const { state } = this
    if (!state) return
    if (!this.#editor.isEditable) return this.#hideHandles()
    // Documents are immutable, so the same object means that nothing in it has changed. This also
    // skips the empty transactions of `#redrawMarks`.
    if (view.state.doc === before.doc) return

    const wrapper = findTableTarget(state.widgetContainer)
    const grid = wrapper && getTableFromDom(view, wrapper)
    // A line is known by its number, which a colleague's edit can give to another.
    const held = state.menuLine ?? state.draggingState
    // With nothing held, the old hover is kept and measured anew. `#show` drops it if its cell no
    // longer exists.
    if (!grid || (held && !holdsSameLine(state.grid, grid, held))) this.#hideHandles()
    else this.#show(wrapper, grid, state)
  }

  destroy(): void {
    // The window and document outlive the editor, so their listeners have to be removed.
    this.#listening.abort()
    this.#hideHandles()
  }

  openMenu(line: TableLine): void {
    if (!this.state) return
    const { state, dispatch } = this.#editorView
    this.#change({ menuLine: line })
    // Leaves the document as it is, so the grid stays valid and `update` has nothing to do.
    dispatch(state.tr.setSelection(lineSelection(state.doc, this.state.grid, line)))
  }

  closeMenu(): void {
    // The pointer can have gone elsewhere in the meantime.
    if (this.state && !findTableTarget(this.state.widgetContainer)?.matches(':hover')) this.#hideHandles()
    else this.#change({ menuLine: undefined })
  }

  /**
   * Needs the rectangle of the hovered cell, as the handle is as long as that cell and starts
   * where it does.
   */
  beginTableHandleDrag(line: TableLine, { dataTransfer, target, x, y }: DragEvent): void {
    if (!this.state?.referencePosCell) return
    const { grid, referencePosCell } = this.state
    const isRow = line.orientation === 'row'
    const mousePos = this.#alongAxis(line, x, y)
    // With the cell's top at 80 and the pointer at 95, the offset is -15. Adding it to later
    // pointer positions keeps the handle under the same point of the grip.
    this.#change({ draggingState: { ...line, mousePos, initialOffset: (isRow ? referencePosCell.y : referencePosCell.x) - mousePos } })

    const { selection, tr, doc } = this.#editorView.state
    // Dispatches in either case, because the decorations are drawn again only with a transaction.
    // The drag state must be set before this, as they read it.
    this.#editorView.dispatch(selection instanceof CellSelection ? tr.setSelection(Selection.near(doc.resolve(grid.pos))) : tr)

    if (!dataTransfer) return
    const { offsetWidth, offsetHeight } = target as HTMLElement
    const preview = buildTableDragPreview(this.#editorView, grid, line)
    dataTransfer.effectAllowed = isRow ? 'copyMove' : 'move'
    // The pointer holds a row's picture in the middle of the handle's height at the left edge, and
    // a column's in the middle of its width at the top.
    dataTransfer.setDragImage(preview, isRow ? 0 : offsetWidth / 2, isRow ? offsetHeight / 2 : 0)
    // The browser has taken its picture by then.
    setTimeout(() => preview.remove())
  }

  endTableHandleDrag(): void {
    // A drop ends the drag before `dragend` arrives, and the later call stops here.
    if (!this.state?.draggingState) return
    this.#hideHandles()
    this.#redrawMarks()
  }

  #mouseMoveHandler({ target, buttons, x, y }: MouseEvent): void {
    const { state } = this
    // Comes before the early return, so that a release is noticed even while the handles are held.
    if (buttons === 0) this.#isPressedInText = false
    if (this.menuFrozen || state?.menuLine || state?.draggingState) return

    const wrapper = findTableTarget(target)
    const grid = wrapper && this.#editor.isEditable && !this.#isPressedInText && getTableFromDom(this.#editorView, wrapper)
    if (!grid) return this.#hideHandles()

    // The former state counts only for the same table at the same position.
    const before = wrapper.contains(state?.widgetContainer ?? null) && state?.grid.pos === grid.pos ? state : undefined
    const cell = getCellPositionFromDom(this.#editorView, wrapper, grid, x, y)
    if (cell) {
      // Still over the same cell, so measuring and rendering are spared.
      if (before?.hovered?.row === cell.row && before.hovered.column === cell.column) return
      // In a table of 4 rows, the bar for rows shows while the pointer is in row 3, the last.
      const extendable = { row: cell.row === grid.size.row - 1, column: cell.column === grid.size.column - 1 }
      return this.#show(wrapper, grid, { hovered: { row: cell.row, column: cell.column }, extendable })
    }

    // In the room around the table, where the handles and bars stand.
    const { right, bottom } = bodyOf(wrapper).getBoundingClientRect()
    // With the bottom at 300, the bar for rows shows from 299 up to, but not including, 320.
    const extendable = { row: y >= bottom - 1 && y < bottom + BAR_REACH, column: x >= right - 1 && x < right + BAR_REACH }
    // Past the right or bottom edge the row and column handles go away. To the left or above,
    // where they stand, the last hovered cell is kept so that the pointer can reach them.
    this.#show(wrapper, grid, { hovered: x > right || y > bottom ? undefined : before?.hovered, extendable })
  }

  #dragOverHandler(event: DragEvent): void {
    if (!this.state?.draggingState) return
    // Without this the browser would not allow a drop here.
    event.preventDefault()
    event.stopPropagation()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'move'

    const { grid, widgetContainer, draggingState, hovered } = this.state
    const wrapper = findTableTarget(widgetContainer)!
    const { left, right, top, bottom } = bodyOf(wrapper).getBoundingClientRect()
    // Keeps the point a pixel inside the table, so a pointer beside it still finds the nearest
    // edge cell. With edges at 100 and 500, an x of 620 becomes 499.
    const [x, y] = [clamp(event.x, left + 1, right - 1), clamp(event.y, top + 1, bottom - 1)]
    const cell = getCellPositionFromDom(this.#editorView, wrapper, grid, x, y)
    if (!cell) return

    this.#show(wrapper, grid, {
      ...this.state,
      hovered: { row: cell.row, column: cell.column },
      draggingState: { ...draggingState, mousePos: this.#alongAxis(draggingState, x, y) }
    })
    // `hovered` was read before `#show`, so this compares the old target with the new. Moves
    // within one line cost no transaction.
    if (cell[draggingState.orientation] !== hovered?.[draggingState.orientation]) this.#redrawMarks()
  }

  #dropHandler(event: DragEvent): void {
    if (!this.state?.draggingState) return
    event.preventDefault()
    event.stopPropagation()
    // Has to be read first, since ending the drag clears the state.
    const { grid, hovered, draggingState: line } = this.state
    this.endTableHandleDrag()
    // The same choice as for the drop bar, so the line lands where the bar was drawn.
    const index = hovered?.[line.orientation] ?? line.index
    if (changeTable(this.#editor, grid, withLineMoved(grid, line, index), { ...line, index })) this.#editorView.focus()
  }

  #alongAxis({ orientation }: TableLine, x: number, y: number): number {
    // A rectangle without size stands for the pointer, which puts it in the same coordinates as
    // the measured table and cell.
    const point = rectWithin(this.state!.widgetContainer, new DOMRect(x, y))
    return orientation === 'row' ? point.y : point.x
  }

  #redrawMarks(): void {
    // An empty transaction is enough to make ProseMirror ask for the decorations again.
    this.#editorView.dispatch(this.#editorView.state.tr)
  }

  #show(wrapper: HTMLElement, grid: TableGrid, hover: Hover): void {
    const widgetContainer = layerOf(wrapper, 'table-controls')
    const measure = (element: Element) => rectWithin(widgetContainer, element.getBoundingClientRect())
    // A hovered place outside the new grid has no cell, and then both `hovered` and its rectangle
    // are left out.
    const cell = hover.hovered && cellAt(grid, hover.hovered.row, hover.hovered.column)
    this.#emitUpdate({
      ...hover,
      grid,
      widgetContainer,
      hovered: cell && hover.hovered,
      referencePosTable: measure(bodyOf(wrapper)),
      referencePosCell: cell && measure(elementOf(this.#editorView, cell))
    })
  }

  #change(change: Partial<Hover>): void {
    if (this.state) this.#emitUpdate({ ...this.state, ...change })
  }

  #hideHandles(): void {
    // Also lifts a freeze when no handles are showing. The event is sent only if there was a state
    // to clear, so moves away from tables stay silent.
    this.menuFrozen = false
    if (this.state) this.#emitUpdate(undefined)
  }

  #emitUpdate(state: TableHandleState | undefined): void {
    // Set before the event, because listeners read the state from the view and not from the event.
    this.state = state
    this.#editor.emit('tableHandleState', { state })
  }
}
