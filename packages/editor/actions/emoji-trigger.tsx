/*
 * Adds an emoji by inserting its trigger text into the document, so that the menu opens as if the
 * user had typed it. The hook and the button both build the same action from the trigger and an
 * optional target node, and report the trigger once it is done.
 */
import type { Editor } from '@tiptap/core'
import { translate } from '#packages/i18n/index.ts'
import type { NodeReference } from '../document/node-target.ts'
import { SmilePlusIcon } from '../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from './action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from './action-unit.ts'
import { canInsertTrigger, insertTrigger } from './insert-trigger.ts'

export const EMOJI_TRIGGER = ':'

interface EmojiTriggerOptions extends NodeReference {
  trigger?: string
  onTriggerApplied?: (trigger: string) => void
}

/** Opens the emoji menu by typing its trigger. */
export const addEmojiTrigger = (editor: Editor | null, trigger = EMOJI_TRIGGER, target?: NodeReference) =>
  insertTrigger(editor, trigger, target)

/**
 * Built anew for each trigger and target, as run closes over both.
 */
const emojiTriggerAction = (trigger: string, target: NodeReference): ActionDefinition => ({
  label: translate('pkg-editor:useEmojiTrigger.label', 'Add emoji'),
  tooltip: translate('pkg-editor:emojiTriggerButton.tooltip', 'Add emoji'),
  Icon: SmilePlusIcon,
  shortcutKeys: 'mod+shift+e',
  bindsShortcut: true,
  canRun: canInsertTrigger,
  // Hands back what the insertion answers, which is the action's own result.
  run: (editor) => addEmojiTrigger(editor, trigger, target)
})

export function useEmojiTrigger({
  trigger = EMOJI_TRIGGER,
  node,
  nodePos,
  onTriggerApplied,
  ...options
}: ActionOptions & EmojiTriggerOptions = {}) {
  const unit = useActionUnit(emojiTriggerAction(trigger, { node, nodePos }), { ...options, onDone: () => onTriggerApplied?.(trigger) })
  // The trigger is returned too, so a caller who gave none learns which default applies.
  return { ...unit, canAddTrigger: unit.isAvailable, handleAddTrigger: unit.handleAction, trigger }
}

export function EmojiTriggerButton({
  trigger = EMOJI_TRIGGER,
  node,
  nodePos,
  onTriggerApplied,
  ...props
}: ActionButtonProps & EmojiTriggerOptions) {
  // The caller's props come last and can override the ones before them.
  return <ActionButton action={emojiTriggerAction(trigger, { node, nodePos })} onDone={() => onTriggerApplied?.(trigger)} {...props} />
}
