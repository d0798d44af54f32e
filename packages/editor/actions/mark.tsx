/*
 * Toggles the seven inline marks through one shared action. The table gives each mark its label,
 * shortcut and icon, and `markAction` adds the behaviour. The hook and the button both build their
 * action from it.
 */
import { translate } from '#packages/i18n/index.ts'
import { schemaHasMark } from '../document/editor-abilities.ts'
import { isImageSelected } from '../document/read-selection.ts'
import { BoldIcon, Code2Icon, ItalicIcon, StrikeIcon, SubscriptIcon, SuperscriptIcon, UnderlineIcon } from '../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from './action-button.tsx'
import { useToggleUnit, type ActionDefinition, type ActionOptions, type ToggleOptions } from './action-unit.ts'

const MARKS = {
  bold: { label: translate('pkg-editor:useMark.bold', 'Bold'), shortcutKeys: 'mod+b', Icon: BoldIcon },
  italic: { label: translate('pkg-editor:useMark.italic', 'Italic'), shortcutKeys: 'mod+i', Icon: ItalicIcon },
  underline: { label: translate('pkg-editor:useMark.underline', 'Underline'), shortcutKeys: 'mod+u', Icon: UnderlineIcon },
  strike: { label: translate('pkg-editor:useMark.strike', 'Strike'), shortcutKeys: 'mod+shift+s', Icon: StrikeIcon },
  code: { label: translate('pkg-editor:useMark.code', 'Code'), shortcutKeys: 'mod+e', Icon: Code2Icon },
  superscript: { label: translate('pkg-editor:useMark.superscript', 'Superscript'), shortcutKeys: 'mod+.', Icon: SuperscriptIcon },
  subscript: { label: translate('pkg-editor:useMark.subscript', 'Subscript'), shortcutKeys: 'mod+,', Icon: SubscriptIcon }
}

interface MarkOptions extends ToggleOptions {
  /**
   * The key doubles as the mark's name in the schema: it goes unchanged to `toggleMark`,
   * `isActive` and the schema check. A renamed key would no longer find its mark.
   */
  type: keyof typeof MARKS
}

const markAction = (type: MarkOptions['type']): ActionDefinition => ({
  ...MARKS[type],
  showsWhenReadOnly: true,
  isInstalled: (editor) => schemaHasMark(type, editor),
  // A selected image has no text to mark. For other selections the dry run decides, without
  // changing the document.
  canRun: (editor) => !isImageSelected(editor) && editor.can().toggleMark(type),
  // In a read-only editor no mark is reported as active, even if the selection stands in one.
  isActive: (editor) => editor.isEditable && editor.isActive(type),
  // Focus comes first in the chain, because a click on a button can take it from the document.
  run: (editor) => editor.chain().focus().toggleMark(type).run()
})

export function useMark({ type, ...options }: ActionOptions & MarkOptions) {
  const unit = useToggleUnit(markAction(type), options)
  return { ...unit, handleMark: unit.handleAction }
}

export function MarkButton({ type, onToggled, ...props }: Omit<ActionButtonProps, 'type'> & MarkOptions) {
  return <ActionButton action={markAction(type)} onDone={onToggled} {...props} />
}
