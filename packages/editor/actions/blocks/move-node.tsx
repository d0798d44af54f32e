/*
 * Swaps the selected block with the sibling before or after it. A planning step finds the block,
 * checks the swap against the parent's content rules and computes the new position; canRun only
 * asks whether a plan exists, and run carries it out in one transaction. The direction picks the
 * label, icon and shortcut, and is passed back to onMoved.
 */
import type { Editor } from '@tiptap/core'
import { Selection } from '@tiptap/pm/state'
import { translate } from '#packages/i18n/index.ts'
import { getSelectedBlockNode } from '../../document/read-selection.ts'
import { shareStepByStep, withNamedBlocks } from '../../document/shared-blocks.ts'
import { AlignBottomIcon, AlignTopIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

const DIRECTIONS = {
  up: {
    label: translate('pkg-editor:useMoveNode.moveUp', 'Move Up'),
    tooltip: translate('pkg-editor:moveNodeButton.moveUp', 'Move Up'),
    shortcutKeys: 'mod+shift+ArrowUp',
    Icon: AlignTopIcon
  },
  down: {
    label: translate('pkg-editor:useMoveNode.moveDown', 'Move Down'),
    tooltip: translate('pkg-editor:moveNodeButton.moveDown', 'Move Down'),
    shortcutKeys: 'mod+shift+ArrowDown',
    Icon: AlignBottomIcon
  }
}

type Direction = keyof typeof DIRECTIONS

interface MoveNodeOptions {
  direction: Direction
  onMoved?: (direction: Direction) => void
}

/** The selected block and where it would begin, if it can change places with its neighbour. */
function planMove(editor: Editor, direction: Direction) {
  const block = getSelectedBlockNode(editor)
  if (!block?.node.isBlock) return undefined
  const $block = editor.state.doc.resolve(block.pos)
  // The position lies just before the block, so the index is the block's own place among its
  // parent's children.
  const [index, step] = [$block.index(), direction === 'up' ? -1 : 1]
  // Null beyond either end, which is how the first block refuses to go up and the last to go down.
  const neighbour = $block.parent.maybeChild(index + step)
  // A list item, for one, has to begin with its paragraph.
  const first = Math.min(index, index + step)
  // Tests the type that would come to stand first of the two: the block itself when going up, the
  // neighbour when going down.
  const fits = neighbour && $block.parent.canReplaceWith(first, first + 1, (step < 0 ? block.node : neighbour).type)
  // Counted as if the block were already gone. Going down from 0 past a neighbour of size 3 gives
  // 3, the neighbour's end once it has slid back to 0. Going up from 6 past one of size 6 gives 0.
  return fits ? { ...block, target: block.pos + step * neighbour.nodeSize } : undefined
}

export const moveNodeAction = (direction: Direction): ActionDefinition => ({
  ...DIRECTIONS[direction],
  failureText: 'Error moving node:',
  bindsShortcut: true,
  hidesInInlineCode: true,
  isInstalled: (editor) => getSelectedBlockNode(editor) !== null,
  canRun: (editor) => planMove(editor, direction) !== undefined,
  run(editor) {
    const { node, pos, target } = planMove(editor, direction)!
    const { state } = editor
    // The deletion has to come first, because the target only holds in the document without the
    // block.
    const tr = state.tr.delete(pos, pos + node.nodeSize).insert(target, withNamedBlocks(state, { node, pos }, node))
    // The search for a selection starts at the target and goes forwards first, so the cursor
    // follows the moved block.
    editor.view.dispatch(shareStepByStep(tr.setSelection(Selection.near(tr.doc.resolve(target))).scrollIntoView()))
    return editor.commands.focus()
  }
})

export function useMoveNode({ direction, onMoved, ...options }: ActionOptions & MoveNodeOptions) {
  const unit = useActionUnit(moveNodeAction(direction), { ...options, onDone: () => onMoved?.(direction) })
  return { ...unit, canMoveNode: unit.isAvailable, handleMoveNode: unit.handleAction }
}

export function MoveNodeButton({ direction, onMoved, ...props }: ActionButtonProps & MoveNodeOptions) {
  return <ActionButton action={moveNodeAction(direction)} onDone={() => onMoved?.(direction)} {...props} />
}
