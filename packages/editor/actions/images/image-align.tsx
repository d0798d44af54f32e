/*
 * Aligns an image by writing left, center or right into an attribute of its node. One action is
 * built per alignment, and the hook and the button wrap that same action.
 */
import { translate } from '#packages/i18n/index.ts'
import { hasAnyExtension } from '../../document/editor-abilities.ts'
import { AlignCenterVerticalIcon, AlignEndVerticalIcon, AlignStartVerticalIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

/**
 * The keys are the very values written to the attribute, so renaming one would leave images
 * already aligned that way unmatched.
 */
const ALIGNMENTS = {
  left: {
    label: translate('pkg-editor:useImageAlign.left', 'Image align left'),
    shortcutKeys: 'alt+shift+l',
    Icon: AlignStartVerticalIcon
  },
  center: {
    label: translate('pkg-editor:useImageAlign.center', 'Image align center'),
    shortcutKeys: 'alt+shift+e',
    Icon: AlignCenterVerticalIcon
  },
  right: {
    label: translate('pkg-editor:useImageAlign.right', 'Image align right'),
    shortcutKeys: 'alt+shift+r',
    Icon: AlignEndVerticalIcon
  }
}

interface ImageAlignOptions {
  align: keyof typeof ALIGNMENTS
  extensionName?: string
  attributeName?: string
  onAligned?: () => void
}

/**
 * The defaults also apply when the button passes undefined for a name it was not given.
 */
const imageAlignAction = ({ align, extensionName = 'image', attributeName = 'data-align' }: ImageAlignOptions): ActionDefinition => ({
  ...ALIGNMENTS[align],
  bindsShortcut: true,
  hidesInInlineCode: true,
  isInstalled: (editor) => hasAnyExtension(editor, extensionName),
  // Asks through can(), which tries the update without changing the document.
  canRun: (editor) => editor.can().updateAttributes(extensionName, { [attributeName]: align }),
  // An image without the attribute counts as left-aligned, so the left button is active on it and
  // the others are not.
  isActive: (editor) => (editor.getAttributes(extensionName)[attributeName] || 'left') === align,
  run: (editor) =>
    editor
      .chain()
      .focus()
      .updateAttributes(extensionName, { [attributeName]: align })
      .run()
})

export function useImageAlign(options: ActionOptions & ImageAlignOptions) {
  // onAligned is handed over as onDone, the name the unit knows it by.
  const unit = useActionUnit(imageAlignAction(options), { ...options, onDone: options.onAligned })
  return { ...unit, canAlign: unit.isAvailable, handleImageAlign: unit.handleAction }
}

export function ImageAlignButton({ align, extensionName, attributeName, onAligned, ...props }: ActionButtonProps & ImageAlignOptions) {
  return <ActionButton action={imageAlignAction({ align, extensionName, attributeName })} onDone={onAligned} {...props} />
}
