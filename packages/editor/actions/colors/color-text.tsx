/*
 * Colours text through the color attribute of the textStyle mark. colorTextAction describes the
 * action for one colour, and both the hook and the button build on it, reporting the applied
 * colour to onApplied once the action is done.
 */
import type { Editor } from '@tiptap/core'
import type { CSSProperties } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { schemaHasMark } from '../../document/editor-abilities.ts'
import { selectNearestBlockText } from '../../document/move-selection.ts'
import { isImageSelected } from '../../document/read-selection.ts'
import { TextColorSmallIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

interface ColorTextOptions {
  textColor: string
  onApplied?: (applied: { color: string; label: string }) => void
}

/**
 * No editor, a read-only one, a schema without the mark and a selected image all rule colouring
 * out before the editor is asked.
 */
export function canColorText(editor: Editor | null): boolean {
  if (!editor?.isEditable || !schemaHasMark('textStyle', editor) || isImageSelected(editor)) return false
  // A dry run: can() changes nothing, and the colour is just a sample to ask with.
  return editor.can().setMark('textStyle', { color: 'currentColor' })
}

export const colorTextAction = (color: string, label?: string): ActionDefinition => ({
  label: label || translate('pkg-editor:useColorText.fallbackLabel', 'Color text to {{color}}', { color }),
  Icon: TextColorSmallIcon,
  shortcutKeys: 'mod+shift+t',
  bindsShortcut: true,
  isInstalled: (editor) => schemaHasMark('textStyle', editor),
  canRun: canColorText,
  // Active only for this very colour, not for coloured text in general.
  isActive: (editor) => editor.isActive('textStyle', { color }),
  // The selection is settled first, since the mark goes onto whatever is selected then. Toggling
  // means that running it on text that already has this colour takes the mark off.
  run(editor) {
    selectNearestBlockText(editor)
    return editor.chain().focus().toggleMark('textStyle', { color }).run()
  }
})

export function useColorText({ textColor, label, onApplied, ...options }: ActionOptions & ColorTextOptions & { label?: string }) {
  const action = colorTextAction(textColor, label)
  const unit = useActionUnit(action, { ...options, onDone: () => onApplied?.({ color: textColor, label: action.label }) })
  return { ...unit, canColorText: unit.isAvailable, handleColorText: unit.handleAction }
}

const Swatch = () => (
  <span className="editor-button-color-text">
    <TextColorSmallIcon />
  </span>
)

/**
 * The style is taken out of the props because they are spread last and would otherwise replace the
 * one holding the custom property.
 */
export function ColorTextButton({ textColor, onApplied, style, ...props }: ActionButtonProps & ColorTextOptions) {
  const action = colorTextAction(textColor, props.text)
  return (
    <ActionButton
      action={{ ...action, Icon: Swatch }}
      onDone={() => onApplied?.({ color: textColor, label: action.label })}
      style={{ ...style, '--color-text-button-color': textColor } as CSSProperties}
      {...props}
    />
  )
}
