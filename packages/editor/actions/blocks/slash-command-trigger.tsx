/*
 * Inserts the trigger text that calls up the slash menu. The action settles where the text goes,
 * from a given node or position or else from the cursor, and leaves the insertion to
 * insertTrigger. The hook and the button default the trigger to a slash and report it to
 * onTriggered.
 */
import { translate } from '#packages/i18n/index.ts'
import { isValidPosition, resolveNodeTarget, type NodeReference } from '../../document/node-target.ts'
import { PlusIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'
import { canInsertTrigger, insertTrigger } from '../insert-trigger.ts'

interface SlashTriggerOptions extends NodeReference {
  trigger?: string
  onTriggered?: (trigger: string) => void
}

/** Opens the slash menu on a line of its own: behind the given block, or behind the cursor's unless that is blank. */
export const slashTriggerAction = (trigger: string, { node, nodePos }: NodeReference): ActionDefinition => ({
  label: translate('pkg-editor:useSlashCommandTrigger.label', 'Insert block'),
  Icon: PlusIcon,
  shortcutKeys: 'mod+/',
  bindsShortcut: true,
  // A given node needs a valid position or has to be found in the document; without a node, the
  // position is not checked here.
  canRun: (editor) => canInsertTrigger(editor) && (!node || isValidPosition(nodePos) || resolveNodeTarget({ editor, node }) !== null),
  run(editor) {
    if (node || isValidPosition(nodePos)) return insertTrigger(editor, trigger, { node, nodePos })
    const { $from } = editor.state.selection
    const isInText = $from.parent.isTextblock && $from.parent.content.size > 0
    // Names the cursor's own block as the target: with the cursor at 2 in a paragraph that starts
    // at 0, before() gives 0. In a blank block no target is passed.
    return insertTrigger(editor, trigger, isInText ? { nodePos: $from.before() } : {})
  }
})

export function useSlashCommandTrigger({
  trigger = '/',
  node,
  nodePos,
  onTriggered,
  ...options
}: ActionOptions & SlashTriggerOptions = {}) {
  const unit = useActionUnit(slashTriggerAction(trigger, { node, nodePos }), { ...options, onDone: () => onTriggered?.(trigger) })
  return { ...unit, canInsert: unit.isAvailable, handleSlashCommand: unit.handleAction, trigger }
}

export function SlashCommandTriggerButton({
  trigger = '/',
  node,
  nodePos,
  onTriggered,
  ...props
}: ActionButtonProps & SlashTriggerOptions) {
  return <ActionButton action={slashTriggerAction(trigger, { node, nodePos })} onDone={() => onTriggered?.(trigger)} {...props} />
}
