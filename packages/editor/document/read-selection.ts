import { findParentNodeClosestToPos, isNodeSelection, type Editor } from '@tiptap/core'
import type { Attrs, Mark, Node } from '@tiptap/pm/model'
import type { NodeTarget } from '../schema/selected-nodes.ts'

/** Whether something is selected that could be changed. */
export const hasNonEmptySelection = (editor: Editor | null) => editor?.isEditable === true && !editor.state.selection.empty

/** Whether a node of one of these types is selected, or, with `checkAncestors`, holds the start of the selection. */
export function isNodeSelectionOfTypes(editor: Editor | null, types: readonly string[] = [], checkAncestors = false): boolean {
  const selection = editor?.state.selection
  if (!selection || selection.empty) return false
  if (isNodeSelection(selection)) return types.includes(selection.node.type.name)
  return checkAncestors && findParentNodeClosestToPos(selection.$from, ({ type }) => types.includes(type.name)) !== undefined
}

/** The attributes of the first mark of this type at the cursor or in the selected text. */
export function getActiveMarkAttributes(editor: Editor | null, markName: string): Attrs | null {
  if (!editor) return null
  const { selection, doc } = editor.state
  const findIn = (marks: readonly Mark[]) => marks.find(({ type }) => type.name === markName)
  if (selection.empty) return findIn(selection.$from.marks())?.attrs ?? null

  let first: Mark | undefined
  doc.nodesBetween(selection.from, selection.to, (node) => {
    if (node.isText) first ??= findIn(node.marks)
  })
  return first?.attrs ?? null
}

/** The selected node, or else the top-level block around the selection's anchor. */
export function getSelectedBlockNode(editor: Editor | null, allowEmptySelection = true): NodeTarget | null {
  const selection = editor?.state.selection
  if (!selection) return null
  if (isNodeSelection(selection)) return { node: selection.node, pos: selection.from }

  const { $anchor, empty } = selection
  return (empty && !allowEmptySelection) || $anchor.depth === 0 ? null : { node: $anchor.node(1), pos: $anchor.before(1) }
}

export const isImageSelected = (editor: Editor | null) => isNodeSelectionOfTypes(editor, ['image'])

/** The selected node, or else the one directly around the selection's anchor. */
export function getInnermostSelectedNode({ state: { selection } }: Editor): Node {
  return isNodeSelection(selection) ? selection.node : selection.$anchor.parent
}
