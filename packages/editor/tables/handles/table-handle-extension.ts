/*
 * Connects the table handles to the editor and to React. The plugin creates one `TableHandlesView`
 * for the editor view and files it under its editor, where the commands, the decorations and the
 * components find it. The view announces each new state with the `tableHandleState` event, and
 * `useTableHandleState` passes it on to components. The decorations instead read the state
 * whenever ProseMirror redraws, so a change during a drag shows after a transaction.
 */
import { Extension, type Editor } from '@tiptap/core'
import { Plugin, PluginKey, type EditorState } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { useCallback, useSyncExternalStore } from 'react'
import { withLineMoved } from '../grid/table-edits.ts'
import { getRowOrColumnCells, resolveTable } from '../grid/table-grid.ts'
import { TableHandlesView, type TableHandleState } from './table-handles-view.ts'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    tableHandleExtension: { freezeHandles: () => ReturnType; unfreezeHandles: () => ReturnType }
  }
  interface EditorEvents {
    tableHandleState: { state: TableHandleState | undefined }
  }
}

/**
 * Held weakly, so that an entry does not keep a discarded editor in memory.
 */
const views = new WeakMap<Editor, TableHandlesView>()

export const activeTableHandlesView = (editor: Editor) => views.get(editor)

export const tableHandleExtension = Extension.create({
  name: 'tableHandleExtension',

  addCommands() {
    const setFrozen =
      (menuFrozen: boolean) =>
      ({ dispatch }: { dispatch?: unknown }) => {
        const handles = views.get(this.editor)
        // Without `dispatch` the command is only being tried out, as with `can()`, and must change
        // nothing.
        if (dispatch && handles) handles.menuFrozen = menuFrozen
        return true
      }
    return { freezeHandles: () => setFrozen(true), unfreezeHandles: () => setFrozen(false) }
  },

  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin({
        key: new PluginKey('tableHandlePlugin'),
        view(view) {
          const handles = new TableHandlesView(editor, view)
          // ProseMirror can ask for decorations before this has run, so the lookup below allows
          // for a missing view. Returning the view lets ProseMirror call its `update` and
          // `destroy`.
          views.set(editor, handles)
          return handles
        },
        props: { decorations: (state) => dragMarks(state, views.get(editor)?.state) }
      })
    ]
  }
})

/** Shades the dragged line, and draws a bar where it would land. */
function dragMarks(state: EditorState, handles: TableHandleState | undefined): DecorationSet | null {
  if (!handles?.draggingState) return null
  // The grid may be older than `state`. Nodes are immutable, so finding the very same node at the
  // same position proves that the cell positions still hold.
  const { grid, hovered, draggingState: line } = handles
  // The handles hear of an edit only after it is drawn.
  if (resolveTable(state, grid.pos)?.node !== grid.node) return null

  const marks = getRowOrColumnCells(grid, line).map(({ pos = 0, node }) =>
    Decoration.node(pos, pos + node.nodeSize, { class: 'table-cell-dragging-source' })
  )
  const index = hovered?.[line.orientation] ?? line.index
  // The moved table is not used here, only whether there is one. Without it no bar is drawn.
  if (withLineMoved(grid, line, index)) {
    // Row 1 dragged to row 3 lands below it, so the bar is at the bottom. Row 3 dragged to row 1
    // gets it at the top.
    const edge = (line.orientation === 'row' ? ['top', 'bottom'] : ['left', 'right'])[Number(index > line.index)]
    for (const { pos = 0, node } of getRowOrColumnCells(grid, { ...line, index })) {
      marks.push(Decoration.node(pos, pos + node.nodeSize, { class: 'editor-table-dropcursor', 'data-edge': edge }))
    }
  }
  return DecorationSet.create(state.doc, marks)
}

/** Nothing while the pointer is over no table. */
export function useTableHandleState(editor: Editor): TableHandleState | undefined {
  // Kept stable, as a new function would make React subscribe again on each render.
  const subscribe = useCallback(
    (onChange: () => void) => {
      editor.on('tableHandleState', onChange)
      return () => void editor.off('tableHandleState', onChange)
    },
    [editor]
  )
  // The view replaces its state object instead of altering it, so React can tell a change by
  // identity.
  return useSyncExternalStore(subscribe, () => views.get(editor)?.state)
}
