/*
 * Inserts a copy of the selected block directly behind it. The block is looked up once to decide
 * availability and again when running, so run relies on canRun having held.
 */
import { translate } from '#packages/i18n/index.ts'
import { getSelectedBlockNode } from '../../document/read-selection.ts'
import { CopyIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

export const duplicateAction: ActionDefinition = {
  label: translate('pkg-editor:useDuplicate.label', 'Duplicate node'),
  tooltip: translate('shared:actions.duplicate', 'Duplicate'),
  Icon: CopyIcon,
  shortcutKeys: 'mod+d',
  bindsShortcut: true,
  canRun: (editor) => getSelectedBlockNode(editor) !== null,
  run(editor) {
    // The copy starts where the original ends: a block at 0 with size 3 is repeated at 3. Its JSON
    // carries content, marks and attributes over as they are.
    const { node, pos } = getSelectedBlockNode(editor)!
    return editor
      .chain()
      .focus()
      .insertContentAt(pos + node.nodeSize, node.toJSON())
      .run()
  }
}

export function useDuplicate({ onDuplicated, ...options }: ActionOptions & { onDuplicated?: () => void } = {}) {
  const unit = useActionUnit(duplicateAction, { ...options, onDone: onDuplicated })
  return { ...unit, canDuplicate: unit.isAvailable, handleDuplicate: unit.handleAction }
}

export function DuplicateButton({ onDuplicated, ...props }: ActionButtonProps & { onDuplicated?: () => void }) {
  return <ActionButton action={duplicateAction} onDone={onDuplicated} {...props} />
}
