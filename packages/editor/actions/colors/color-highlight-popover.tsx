/*
 * Offers highlight colours in a popover opened from a toolbar button. The trigger takes its state
 * from the highlight hook, while the panel inside renders a button for each colour and one for
 * removal, each running its own action. The panel can also be used without the popover. Keyboard
 * navigation treats the swatches and the removal as one sequence.
 */
import { translate } from '#packages/i18n/index.ts'
import { escapeToEditor } from '../../ui/floating/editor-focus.ts'
import { HighlighterIcon } from '../../ui/icons.ts'
import { Button, ButtonGroup, type ButtonProps } from '../../ui/primitives/button.tsx'
import { Card, CardBody, CardItemGroup } from '../../ui/primitives/card.tsx'
import { EditorPopover, EditorPopoverContent, EditorPopoverTrigger } from '../../ui/primitives/popover.tsx'
import { Separator } from '../../ui/primitives/separator.tsx'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { ActionButton } from '../action-button.tsx'
import type { ActionOptions } from '../action-unit.ts'
import { ColorHighlightButton, removeHighlightAction, useColorHighlight, type ColorHighlightOptions } from './color-highlight.tsx'
import { pickHighlightColors, type ColorOption } from './color-tables.ts'
import { useSwatchNavigation } from './use-swatch-navigation.ts'

/**
 * Built once when the module loads, so the default keeps the same identity between renders.
 */
const DEFAULT_COLORS = pickHighlightColors(['green', 'blue', 'red', 'purple', 'yellow'].map((hue) => `var(--tt-color-highlight-${hue})`))

/**
 * Each colour's value serves as its React key in the panel, so a custom list must not repeat a
 * value.
 */
type PanelProps = Pick<ActionOptions, 'editor'> & Pick<ColorHighlightOptions, 'onApplied'> & { colors?: ColorOption[] }

/** A few highlights in one row, and their removal. */
export function HighlightColorPanel({ editor, colors = DEFAULT_COLORS, onApplied }: PanelProps) {
  const removal = removeHighlightAction()
  // The removal goes last, so its index equals the number of colours: with five, the swatches take
  // 0 to 4 and the removal 5. The order here has to match the order rendered below.
  const { panelProps, swatchProps } = useSwatchNavigation([...colors, removal])

  return (
    <Card className="editor-highlight-panel" {...panelProps}>
      <CardBody>
        <CardItemGroup orientation="horizontal">
          <ButtonGroup orientation="horizontal">
            {colors.map(({ label, value }, index) => (
              <ColorHighlightButton
                key={value}
                {...{ editor, onApplied, ...swatchProps(index) }}
                highlightColor={value}
                tooltip={label}
                aria-label={translate('pkg-editor:colorHighlightPopover.swatchAriaLabel', '{{color}} highlight color', { color: label })}
              />
            ))}
          </ButtonGroup>
          <Separator />
          <ButtonGroup orientation="horizontal">
            <ActionButton editor={editor} action={removal} role="menuitem" {...swatchProps(colors.length)} />
          </ButtonGroup>
        </CardItemGroup>
      </CardBody>
    </Card>
  )
}

/**
 * Caller props are spread last and can replace the label, the tooltip or the tab index, which by
 * default keeps the button out of the Tab order. Children take the place of the icon.
 */
export function ColorHighlightPopoverButton({ children, ...props }: ButtonProps) {
  return (
    <Button
      data-style="ghost"
      tabIndex={-1}
      aria-label={translate('pkg-editor:colorHighlightPopover.ariaLabel', 'Highlight text')}
      tooltip={translate('pkg-editor:colorHighlightPopover.tooltip', 'Highlight')}
      {...props}
    >
      {children ?? <HighlighterIcon className="editor-button-icon" />}
    </Button>
  )
}

export function ColorHighlightPopover({
  editor: given,
  colors,
  hideWhenUnavailable,
  onApplied,
  ...props
}: PanelProps & ActionOptions & ButtonProps) {
  // This one editor serves the trigger's state, the return on Escape and the panel, so they all
  // act on the same document.
  const editor = useContextEditor(given)
  // No colour is passed, so the trigger counts as active for a highlight of any colour, and the
  // label falls back to the general one. The hook's own handlers stay unused, since the trigger
  // only opens the panel.
  const { isVisible, canColorHighlight, isActive, label } = useColorHighlight({ editor, hideWhenUnavailable })
  // Has to follow the hooks above, as React needs them called in the same order on each render.
  if (!isVisible) return null

  return (
    <EditorPopover>
      <EditorPopoverTrigger asChild>
        <ColorHighlightPopoverButton
          disabled={!canColorHighlight}
          data-disabled={!canColorHighlight}
          data-active-state={isActive ? 'on' : 'off'}
          aria-pressed={isActive}
          aria-label={label}
          tooltip={label}
          {...props}
        />
      </EditorPopoverTrigger>
      <EditorPopoverContent
        aria-label={translate('pkg-editor:colorHighlightPopover.popoverAriaLabel', 'Highlight colors')}
        usePortal={false}
        onEscapeKeyDown={escapeToEditor(editor)}
      >
        <HighlightColorPanel {...{ editor, colors, onApplied }} />
      </EditorPopoverContent>
    </EditorPopover>
  )
}
