/*
 * Shows the block type of the selection on a toolbar button and offers others in a menu.
 * `useTurnIntoDropdown` follows the editor, holds the open state and works out the label.
 * `TurnIntoDropdown` draws the button from that, and `TurnIntoOptions` fills the menu with one
 * action button per option. The optional `blockTypes` runs through all of these, so availability,
 * the active type and the items rest on the same choice.
 */
import { useEditorState } from '@tiptap/react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { escapeToEditor } from '../../ui/floating/editor-focus.ts'
import { ChevronDownIcon } from '../../ui/icons.ts'
import { Button, ButtonGroup, type ButtonProps } from '../../ui/primitives/button.tsx'
import { Card, CardBody, CardGroupLabel, CardItemGroup } from '../../ui/primitives/card.tsx'
import {
  EditorDropdownMenu,
  EditorDropdownMenuContent,
  EditorDropdownMenuItem,
  EditorDropdownMenuTrigger
} from '../../ui/primitives/dropdown-menu.tsx'
import { useContextEditor } from '../../ui/use-editor-instance.ts'
import { ActionButton } from '../action-button.tsx'
import { useActionState, type ActionOptions } from '../action-unit.ts'
import { canTurnInto, filterTurnIntoOptions, getActiveTurnIntoOption, turnIntoOptionTable } from './turn-into-options.ts'

interface TurnIntoDropdownOptions extends ActionOptions {
  /** Offers only these node types. */
  blockTypes?: string[]
  /**
   * Hears of changes that went through `handleOpenChange`. An opening that was refused is not
   * reported.
   */
  onOpenChange?: (open: boolean) => void
}

export function useTurnIntoDropdown({ blockTypes, onOpenChange, ...options }: TurnIntoDropdownOptions = {}) {
  const editor = useContextEditor(options.editor)
  const [isOpen, setIsOpen] = useState(false)
  // Availability depends on `blockTypes` too, so a narrower choice can change when the button is
  // enabled.
  const { isVisible, isAvailable } = useActionState(
    { showsWhenReadOnly: true, canRun: (editor) => canTurnInto(editor, blockTypes) },
    options
  )
  // Compares results by identity, so the component renders again only when the selector returns a
  // different value.
  const activeBlockType = useEditorState({ editor, selector: () => getActiveTurnIntoOption(editor, blockTypes), equalityFn: Object.is })

  function handleOpenChange(open: boolean) {
    // Only opening is refused. Closing must get through even when conversion has become
    // unavailable, or a menu opened earlier would be stuck.
    if (open && !isAvailable) return
    setIsOpen(open)
    onOpenChange?.(open)
  }

  // When no option matches the selection, the label comes from the first entry of the table.
  // `setIsOpen` is the bare setter: it neither checks availability nor calls `onOpenChange`.
  return {
    isVisible,
    canToggle: isAvailable,
    isOpen,
    setIsOpen,
    activeBlockType,
    handleOpenChange,
    filteredOptions: filterTurnIntoOptions(blockTypes),
    label: (activeBlockType ?? turnIntoOptionTable[0]!).dropdownLabel,
    Icon: ChevronDownIcon
  }
}

/** Names the selection's block type, and offers the others. */
export function TurnIntoDropdown({
  editor: given,
  hideWhenUnavailable,
  blockTypes,
  useCardLayout,
  onOpenChange,
  children,
  ...props
}: TurnIntoDropdownOptions & ButtonProps & { useCardLayout?: boolean }) {
  const editor = useContextEditor(given)
  // Gets the editor already resolved, so that the hook and the menu below work on the same one.
  const unit = useTurnIntoDropdown({ editor, hideWhenUnavailable, blockTypes, onOpenChange })
  // Stands after the hooks, which have to run on each render even while the dropdown is hidden.
  if (!unit.isVisible) return null

  // `children` replace both the type's name and the chevron. The remaining props are spread last
  // on the button, so a caller's `onClick` or `disabled` takes the place of the one set here.
  return (
    <EditorDropdownMenu open={unit.isOpen} onOpenChange={unit.handleOpenChange}>
      <EditorDropdownMenuTrigger asChild>
        <Button
          data-style="ghost"
          tabIndex={-1}
          disabled={!unit.canToggle}
          data-disabled={!unit.canToggle}
          aria-label={unit.label}
          tooltip={translate('pkg-editor:turnIntoDropdown.tooltip', 'Turn into')}
          // The trigger itself opens only on a real press, and the toolbar's Enter is a bare click.
          onClick={({ detail }) => detail === 0 && unit.handleOpenChange(true)}
          {...props}
        >
          {children ?? (
            <>
              <span className="editor-button-text">
                {unit.activeBlockType?.label ?? translate('pkg-editor:turnIntoDropdown.textFallback', 'Text')}
              </span>
              <ChevronDownIcon className="editor-button-dropdown-small" />
            </>
          )}
        </Button>
      </EditorDropdownMenuTrigger>
      <EditorDropdownMenuContent align="start" onEscapeKeyDown={escapeToEditor(editor)}>
        <TurnIntoOptions {...{ editor, blockTypes, useCardLayout }} />
      </EditorDropdownMenuContent>
    </EditorDropdownMenu>
  )
}

/** The block types, as the items of a dropdown menu. */
export function TurnIntoOptions({
  editor,
  blockTypes,
  useCardLayout = true
}: Pick<TurnIntoDropdownOptions, 'editor' | 'blockTypes'> & { useCardLayout?: boolean }) {
  // Built once for both layouts. The label is the React key, so two offered options must not share
  // one. Tooltips are off because each item already shows its label as text.
  const group = (
    <ButtonGroup>
      {filterTurnIntoOptions(blockTypes).map(({ label, action }) => (
        <EditorDropdownMenuItem key={label} asChild>
          <ActionButton editor={editor} action={action} text={label} showTooltip={false} />
        </EditorDropdownMenuItem>
      ))}
    </ButtonGroup>
  )
  // Without the card, the bare group can be placed in a menu that brings its own frame and
  // heading.
  if (!useCardLayout) return group

  return (
    <Card>
      <CardBody>
        <CardItemGroup>
          <CardGroupLabel>{translate('pkg-editor:turnIntoDropdown.groupLabel', 'Turn into')}</CardGroupLabel>
          {group}
        </CardItemGroup>
      </CardBody>
    </Card>
  )
}
