import type { Editor } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { NodeSelection, Selection, TextSelection } from '@tiptap/pm/state'

/** Marks a transaction whose node selection is not to bring up the floating toolbar. */
export const HIDE_FLOATING_TOOLBAR_META = 'hideFloatingToolbar'

export function selectNodeAndHideToolbar(editor: Editor | null, position: number): void {
  if (!editor) return
  const { tr } = editor.state
  editor.view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, position)).setMeta(HIDE_FLOATING_TOOLBAR_META, true))
}

/** The caret behind the text that ends at or before a place. It selects nothing, which the next letter would replace. */
export const caretBehindText = ($pos: ResolvedPos) => Selection.findFrom($pos, -1, true) ?? Selection.near($pos)

/** Puts the cursor into the next text behind the selection, in a new last paragraph where there is none. */
export function focusNextOrAppendParagraph({ state, view }: Editor): boolean {
  const { tr, schema, selection, doc } = state
  let next = Selection.findFrom(selection.$to, 1, true)
  if (!next) {
    if (!schema.nodes.paragraph) {
      console.warn('No paragraph node type found in schema.')
      return false
    }
    tr.insert(doc.content.size, schema.nodes.paragraph.create())
    next = Selection.near(tr.doc.resolve(doc.content.size + 1))
  }
  view.dispatch(tr.setSelection(next).scrollIntoView())
  return true
}

/** Widens a cursor to the text of its own block. From a blank line it never reaches for the text around. */
export function selectNearestBlockText({ state, view }: Editor): void {
  const { empty, $from } = state.selection
  if (!empty || !$from.parent.isTextblock || !$from.parent.textContent.trim()) return
  view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, $from.start(), $from.end())))
}
