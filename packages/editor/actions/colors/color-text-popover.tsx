/*
 * A toolbar button that shows the text and highlight colours of the selection and opens the colour
 * panel in a popover. The hook gathers the state from the editor, and the component draws it and
 * hands the hook's change handler on to the panel. Both resolve the editor through the context, so
 * either can be used without being given one.
 */
import { useEditorState } from '@tiptap/react'
import type { CSSProperties } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { getActiveMarkAttributes } from '../../document/read-selection.ts'
import { escapeToEditor } from '../../ui/floating/editor-focus.ts'
import { ChevronDownIcon, TextColorSmallIcon } from '../../ui/icons.ts'
import { Button, type ButtonProps } from '../../ui/primitives/button.tsx'
import { EditorPopover, EditorPopoverContent, EditorPopoverTrigger } from '../../ui/primitives/popover.tsx'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { useActionState, type ActionOptions } from '../action-unit.ts'
import { canApplyHighlight } from './color-highlight.tsx'
import { ColorTextPopoverPanel } from './color-text-popover-panel.tsx'
import { canColorText } from './color-text.tsx'
import type { RecentColor } from './use-recent-colors.ts'

export function useColorTextPopover({
  onColorChanged,
  ...options
}: ActionOptions & { onColorChanged?: (color: RecentColor) => void } = {}) {
  const editor = useContextEditor(options.editor)
  // One of the two abilities is enough: the popover stays usable where only text colour or only
  // highlight can be applied, since the panel offers both.
  const { isVisible, isAvailable } = useActionState({ canRun: (editor) => canColorText(editor) || canApplyHighlight(editor) }, options)
  // Without an editor the state is null, and the empty object lets the colour be read as undefined
  // instead of throwing.
  const activeTextStyle = useEditorState({ editor, selector: () => getActiveMarkAttributes(editor, 'textStyle') }) ?? {}
  const activeHighlight = useEditorState({ editor, selector: () => getActiveMarkAttributes(editor, 'highlight') }) ?? {}
  const label = translate('pkg-editor:useColorTextPopover.label', 'Text color')
  // Wrapped so that the panel can be given a handler even when the caller passed none.
  const handleColorChanged = (color: RecentColor) => onColorChanged?.(color)
  return { isVisible, canToggle: isAvailable, handleColorChanged, activeTextStyle, activeHighlight, label, Icon: TextColorSmallIcon }
}

/** Shows the selection's colours, and opens the panel of all. */
export function ColorTextPopover({
  editor: given,
  hideWhenUnavailable,
  onColorChanged,
  children,
  ...props
}: ActionOptions & ButtonProps & { onColorChanged?: (color: RecentColor) => void }) {
  // Resolved here as well, because the popover's content and its Escape handler need the same
  // editor as the hook.
  const editor = useContextEditor(given)
  const { isVisible, canToggle, activeTextStyle, activeHighlight, handleColorChanged, label, Icon } = useColorTextPopover({
    editor,
    hideWhenUnavailable,
    onColorChanged
  })
  // Comes after the hooks, which React needs to run in the same order on each render.
  if (!isVisible) return null

  // The caller's props are spread last on the trigger, so they win over the label, tooltip and
  // disabled state set here. Children replace the icon and the chevron.
  return (
    <EditorPopover>
      <EditorPopoverTrigger asChild>
        <Button data-style="ghost" aria-label={label} tooltip={label} disabled={!canToggle} data-disabled={!canToggle} {...props}>
          {children ?? (
            <>
              <span
                className="editor-button-color-text-popover"
                style={{ '--active-highlight-color': activeHighlight.color } as CSSProperties}
              >
                <Icon className="editor-button-icon" style={{ color: activeTextStyle.color }} />
              </span>
              <ChevronDownIcon className="editor-button-dropdown-small" />
            </>
          )}
        </Button>
      </EditorPopoverTrigger>
      <EditorPopoverContent
        aria-label={translate('pkg-editor:colorTextPopover.popoverAriaLabel', 'Text color options')}
        align="start"
        usePortal={false}
        onEscapeKeyDown={escapeToEditor(editor)}
      >
        <ColorTextPopoverPanel editor={editor} onColorChanged={handleColorChanged} />
      </EditorPopoverContent>
    </EditorPopover>
  )
}
