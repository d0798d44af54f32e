import { Extension, type Editor } from '@tiptap/core'
import { Table, TableCell, TableHeader, TableRow, type TableKitOptions } from '@tiptap/extension-table'
import { Slice } from '@tiptap/pm/model'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import { cellAround, CellSelection, columnResizing, handlePaste, tableEditing } from '@tiptap/pm/tables'
import { caretInCell } from './grid/table-grid.ts'
import { TableBlockView } from './table-block-view.ts'

/** The least width of a column that nobody has resized. */
const DEFAULT_COLUMN_WIDTH = 120
/** The least width to which a column can be dragged. */
const NARROWEST_COLUMN_WIDTH = 35

/** A lone copied cell is pasted as its text. As a cell, it would tear a sentence apart, or replace the whole text of another cell. */
function withoutLoneCell(slice: Slice): Slice {
  let { content } = slice
  while (content.childCount === 1 && content.firstChild!.type.spec.tableRole) content = content.firstChild!.content
  return content === slice.content || content.firstChild?.type.spec.tableRole ? slice : Slice.maxOpen(content)
}

const pastedCells = new Plugin({
  props: {
    transformPasted: withoutLoneCell,
    /** The library leaves pasted cells selected. The text goes on behind the last one. */
    handlePaste(view, event, slice) {
      if (!handlePaste(view, event, slice)) return false
      const { selection, tr } = view.state
      if (!(selection instanceof CellSelection)) return true
      view.dispatch(tr.setSelection(caretInCell(selection.$headCell)))
      return true
    }
  }
})

const table = Table.extend({
  addNodeView() {
    const cellMinWidth = Math.max(this.options.cellMinWidth, DEFAULT_COLUMN_WIDTH)
    return ({ node, HTMLAttributes }) => new TableBlockView(node, cellMinWidth, HTMLAttributes)
  },

  addProseMirrorPlugins() {
    const { resizable, handleWidth, cellMinWidth, lastColumnResizable, allowTableNodeSelection } = this.options
    const editing = tableEditing({ allowTableNodeSelection })
    if (!resizable || !this.editor.isEditable) return [pastedCells, editing]

    const defaultCellMinWidth = Math.max(cellMinWidth, DEFAULT_COLUMN_WIDTH)
    return [
      columnResizing({ handleWidth, cellMinWidth: NARROWEST_COLUMN_WIDTH, defaultCellMinWidth, View: null, lastColumnResizable }),
      pastedCells,
      editing
    ]
  }
})

function selectCellContent({ state, view }: Editor): boolean {
  const $cell = cellAround(state.selection.$anchor)
  const cell = $cell?.nodeAfter
  if (!$cell || !cell?.textContent) return false

  const content = TextSelection.between(state.doc.resolve($cell.pos + 1), state.doc.resolve($cell.pos + cell.nodeSize - 1))
  if (!content.eq(state.selection)) view.dispatch(state.tr.setSelection(content))
  return true
}

const tableCell = TableCell.extend({
  addKeyboardShortcuts() {
    return { ...this.parent?.(), 'Mod-a': () => selectCellContent(this.editor) }
  }
})

/** The four nodes of a table. An option that is `false` leaves its node out. */
export const tableKit = Extension.create<Partial<TableKitOptions>>({
  name: 'tableKit',
  addOptions: () => ({}),

  addExtensions() {
    const { options } = this
    return [
      options.table !== false && table.configure(options.table),
      options.tableCell !== false && tableCell.configure(options.tableCell),
      options.tableHeader !== false && TableHeader.configure(options.tableHeader),
      options.tableRow !== false && TableRow.configure(options.tableRow)
    ].filter((node) => node !== false)
  }
})
