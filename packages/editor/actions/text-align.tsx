/*
 * Aligns text left, center, right or justified through one shared action. `textAlignAction` joins
 * a table entry with the behaviour, and the hook and the button both use it.
 */
import { translate } from '#packages/i18n/index.ts'
import { hasAnyExtension } from '../document/editor-abilities.ts'
import { isNodeSelectionOfTypes } from '../document/read-selection.ts'
import { AlignCenterIcon, AlignJustifyIcon, AlignLeftIcon, AlignRightIcon } from '../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from './action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from './action-unit.ts'

const ALIGNMENTS = {
  left: { label: translate('pkg-editor:useTextAlign.left', 'Align left'), shortcutKeys: 'mod+shift+l', Icon: AlignLeftIcon },
  center: { label: translate('pkg-editor:useTextAlign.center', 'Align center'), shortcutKeys: 'mod+shift+e', Icon: AlignCenterIcon },
  right: { label: translate('pkg-editor:useTextAlign.right', 'Align right'), shortcutKeys: 'mod+shift+r', Icon: AlignRightIcon },
  justify: { label: translate('pkg-editor:useTextAlign.justify', 'Align justify'), shortcutKeys: 'mod+shift+j', Icon: AlignJustifyIcon }
}

interface TextAlignOptions {
  /**
   * The key is also the value handed to `setTextAlign` and compared with the `textAlign`
   * attribute, so it must be one that the extension accepts.
   */
  align: keyof typeof ALIGNMENTS
  onAligned?: () => void
}

const textAlignAction = (align: TextAlignOptions['align']): ActionDefinition => ({
  ...ALIGNMENTS[align],
  isInstalled: (editor) => hasAnyExtension(editor, 'textAlign'),
  // An image or a horizontal rule selected as a node is ruled out first, and the dry run then
  // decides for the rest.
  canRun: (editor) => !isNodeSelectionOfTypes(editor, ['image', 'horizontalRule']) && editor.can().setTextAlign(align),
  // Names no node type, so an aligned heading counts just as an aligned paragraph does.
  isActive: (editor) => editor.isActive({ textAlign: align }),
  run: (editor) => editor.chain().focus().setTextAlign(align).run()
})

export function useTextAlign({ align, onAligned, ...options }: ActionOptions & TextAlignOptions) {
  // `onAligned` is passed as the unit's `onDone`.
  const unit = useActionUnit(textAlignAction(align), { ...options, onDone: onAligned })
  return { ...unit, canAlign: unit.isAvailable, handleTextAlign: unit.handleAction }
}

export function TextAlignButton({
  align,
  icon,
  onAligned,
  ...props
}: ActionButtonProps & TextAlignOptions & { icon?: ActionDefinition['Icon'] }) {
  // The given icon is spread last and so replaces the default. Without one, spreading undefined
  // adds nothing and the table's icon stays.
  return <ActionButton action={{ ...textAlignAction(align), ...(icon && { Icon: icon }) }} onDone={onAligned} {...props} />
}
