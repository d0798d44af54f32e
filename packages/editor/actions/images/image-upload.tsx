/*
 * Offers inserting an `imageUpload` node, as a hook and as a button. Both read the same action
 * definition, so label, shortcut, availability and effect cannot drift apart.
 */
import { translate } from '#packages/i18n/index.ts'
import { hasAnyExtension } from '../../document/editor-abilities.ts'
import { isImageSelected } from '../../document/read-selection.ts'
import { ImagePlusIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

const imageUploadAction: ActionDefinition = {
  label: translate('pkg-editor:useImageUpload.label', 'Add image'),
  Icon: ImagePlusIcon,
  shortcutKeys: 'mod+shift+i',
  bindsShortcut: true,
  isInstalled: (editor) => hasAnyExtension(editor, 'imageUpload'),
  // `insertContent` replaces the selection, so a selected image would be lost without the first
  // test. The dry run through `can()` then asks whether the schema accepts the node here.
  canRun: (editor) => !isImageSelected(editor) && editor.can().insertContent({ type: 'imageUpload' }),
  isActive: (editor) => editor.isActive('imageUpload'),
  run: (editor) => editor.chain().focus().insertContent({ type: 'imageUpload' }).run()
}

export function useImageUpload({ onInserted, ...options }: ActionOptions & { onInserted?: () => void } = {}) {
  // `onInserted` is handed on as the unit's `onDone`, and so replaces one that came in with the
  // options.
  const unit = useActionUnit(imageUploadAction, { ...options, onDone: onInserted })
  return { ...unit, canInsert: unit.isAvailable, handleImage: unit.handleAction }
}

export function ImageUploadButton({ onInserted, ...props }: ActionButtonProps & { onInserted?: () => void }) {
  return <ActionButton action={imageUploadAction} onDone={onInserted} {...props} />
}
