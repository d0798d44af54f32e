/*
 * Toggles or removes a highlight colour, either as a mark on text or as a background on whole
 * blocks. The mode runs through all the steps: which extension is required, whether the command
 * would apply, what counts as active and which command is run. The hook pairs the toggle with its
 * removal, while the button offers the toggle alone and shows its colour as a swatch.
 */
import { findParentNodeClosestToPos, type Editor } from '@tiptap/core'
import type { CSSProperties } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { hasAnyExtension, schemaHasMark } from '../../document/editor-abilities.ts'
import { isImageSelected } from '../../document/read-selection.ts'
import { BanIcon, HighlighterIcon } from '../../ui/icons.ts'
import { ActionButton, type ActionButtonProps } from '../action-button.tsx'
import { useActionUnit, type ActionDefinition, type ActionOptions } from '../action-unit.ts'

/** Whether the colour goes behind the selected text, or behind its whole blocks. */
type HighlightMode = 'mark' | 'node'

export interface ColorHighlightOptions {
  highlightColor?: string
  mode?: HighlightMode
  /**
   * The hook also calls this after a removal, then with an empty colour and the removal's label.
   */
  onApplied?: (applied: { color: string; label: string; mode: HighlightMode }) => void
}

const isInstalled = (editor: Editor, mode: HighlightMode) =>
  mode === 'mark' ? schemaHasMark('highlight', editor) : hasAnyExtension(editor, 'nodeBackground')

export function canApplyHighlight(editor: Editor | null, mode: HighlightMode = 'mark'): boolean {
  // The extension check has to come before the commands below, which depend on the mark or the
  // extension being there.
  if (!editor?.isEditable || !isInstalled(editor, mode)) return false
  // can() tries a command without dispatching it, so the placeholder colour never reaches the
  // document.
  return mode === 'mark' ? !isImageSelected(editor) && editor.can().setMark('highlight') : editor.can().toggleNodeBackgroundColor('test')
}

function isHighlightActive(editor: Editor, color: string | undefined, mode: HighlightMode): boolean {
  // Without a colour, any highlight counts as active.
  if (mode === 'mark') return editor.isActive('highlight', color ? { color } : {})
  // Looks upwards from the anchor for a block with exactly this background. Without a colour, the
  // node mode is never active.
  return Boolean(color && findParentNodeClosestToPos(editor.state.selection.$anchor, ({ attrs }) => attrs.backgroundColor === color))
}

const highlightAction = (color: string | undefined, label: string | undefined, mode: HighlightMode): ActionDefinition => ({
  label: label || translate('pkg-editor:useColorHighlight.highlight', 'Highlight'),
  Icon: HighlighterIcon,
  shortcutKeys: 'mod+shift+h',
  bindsShortcut: true,
  isInstalled: (editor) => isInstalled(editor, mode),
  canRun: (editor) => canApplyHighlight(editor, mode),
  isActive: (editor) => isHighlightActive(editor, color, mode),
  run(editor) {
    // Both are needed, so an action made without a colour can show state but changes nothing when
    // run.
    if (!color || !label) return false
    const chain = editor.chain().focus()
    // Toggling the mark with the colour already there takes it off, while another colour replaces
    // it.
    return (mode === 'mark' ? chain.toggleMark('highlight', { color }) : chain.toggleNodeBackgroundColor(color)).run()
  }
})

export const removeHighlightAction = (mode: HighlightMode = 'mark'): ActionDefinition => ({
  label: translate('pkg-editor:useColorHighlight.removeHighlight', 'Remove highlight'),
  Icon: BanIcon,
  // Asks whether a highlight could be applied, not whether there is one to remove.
  canRun: (editor) => canApplyHighlight(editor, mode),
  run(editor) {
    const chain = editor.chain().focus()
    return (mode === 'mark' ? chain.unsetMark('highlight') : chain.unsetNodeBackgroundColor()).run()
  }
})

export function useColorHighlight({
  highlightColor,
  label,
  mode = 'mark',
  onApplied,
  ...options
}: ActionOptions & ColorHighlightOptions & { label?: string }) {
  // Gives both actions the same options, but each its own colour and label to report. Undefined
  // values turn into empty strings, as onApplied expects strings.
  const report = (color = '', label = '') => ({ ...options, onDone: () => onApplied?.({ color, label, mode }) })
  const unit = useActionUnit(highlightAction(highlightColor, label, mode), report(highlightColor, label))
  const removal = removeHighlightAction(mode)
  const { handleAction: handleRemoveHighlight } = useActionUnit(removal, report('', removal.label))
  return { ...unit, canColorHighlight: unit.isAvailable, handleColorHighlight: unit.handleAction, handleRemoveHighlight, mode }
}

/**
 * Takes the place of the highlighter icon; the button sets the colour in a CSS variable on its own
 * element.
 */
const Swatch = () => <span className="editor-button-highlight" />

export function ColorHighlightButton({
  highlightColor: color = '',
  mode = 'mark',
  onApplied,
  style,
  ...props
}: ActionButtonProps & ColorHighlightOptions) {
  // The fallback also keeps the label filled, without which the action would refuse to run.
  const label = props.text || translate('pkg-editor:colorHighlightButton.fallbackLabel', 'Toggle highlight ({{color}})', { color })
  // Style is taken out of the props beforehand, or the spread at the end would overwrite the
  // merged one and lose the colour variable.
  return (
    <ActionButton
      action={{ ...highlightAction(color, label, mode), Icon: Swatch }}
      onDone={() => onApplied?.({ color, label, mode })}
      style={{ ...style, '--highlight-color': color } as CSSProperties}
      {...props}
    />
  )
}
