/*
 * Deletes one node, chosen from the kind of selection. The same lookup decides whether the action
 * can run and what it removes, so the two can't disagree for an unchanged selection. The hook and
 * the button pass onDeleted on as the completion callback.
 */
import { findParentNodeClosestToPos, isNodeSelection, type Editor } from '@tiptap/core'
import { CellSelection } from '@tiptap/pm/tables'
import { translate } from '#packages/i18n/index.ts'
import type { NodeTarget } from '../../schema/selected-nodes.ts'
import { TrashIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

/** The selected node, the table of selected cells, or else the innermost block around the cursor. */
function nodeToDelete({ state: { selection } }: Editor): NodeTarget | undefined {
  if (isNodeSelection(selection)) return { node: selection.node, pos: selection.from }
  // The anchor cell's position lies in its row, outside the cell, so the walk upwards starts at
  // the row, skips it and stops at the table. From a cursor in a cell, the walk meets the
  // paragraph there first.
  const $inside = selection instanceof CellSelection ? selection.$anchorCell : selection.$anchor
  return findParentNodeClosestToPos(
    $inside,
    ({ isBlock, type }) => isBlock && !['tableCell', 'tableHeader', 'tableRow'].includes(type.name)
  )
}

export const deleteNodeAction: ActionDefinition = {
  label: translate('shared:actions.delete', 'Delete'),
  Icon: TrashIcon,
  shortcutKeys: 'backspace',
  bindsShortcut: true,
  canRun: (editor) => nodeToDelete(editor) !== undefined,
  run(editor) {
    // Needs canRun to have held for this selection. The node size includes both boundary tokens: a
    // paragraph holding one letter at position 0 has size 3, so the range is 0 to 3.
    const { node, pos } = nodeToDelete(editor)!
    return editor
      .chain()
      .focus()
      .deleteRange({ from: pos, to: pos + node.nodeSize })
      .run()
  }
}

export function useDeleteNode({ onDeleted, ...options }: ActionOptions & { onDeleted?: () => void } = {}) {
  const unit = useActionUnit(deleteNodeAction, { ...options, onDone: onDeleted })
  return { ...unit, canDeleteNode: unit.isAvailable, handleDeleteNode: unit.handleAction }
}

export function DeleteNodeButton({ onDeleted, ...props }: ActionButtonProps & { onDeleted?: () => void }) {
  return <ActionButton action={deleteNodeAction} onDone={onDeleted} {...props} />
}
