/*
 * Draws a button that opens a modal menu for the current block, with submenus for color and kind.
 * The open state lives beside the button, while the content asks `useBlockOptions` which entries
 * the block allows. The actions are buttons wrapped as menu items, and closing the menu hands the
 * focus back to the text.
 */
import type { Editor } from '@tiptap/core'
import { useState, type ComponentType, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { useIsNarrowViewport } from '#packages/ui/index.ts'
import type { ActionButtonProps } from '../../actions/action-button.tsx'
import { useBlockOptions } from '../../actions/blocks/block-options.ts'
import { CopyAnchorLinkButton } from '../../actions/blocks/copy-anchor-link.tsx'
import { CopyToClipboardButton } from '../../actions/blocks/copy-to-clipboard.tsx'
import { DeleteNodeButton } from '../../actions/blocks/delete-node.tsx'
import { DuplicateButton } from '../../actions/blocks/duplicate.tsx'
import { ResetAllFormattingButton } from '../../actions/blocks/reset-formatting.tsx'
import { ColorMenuEntries } from '../../actions/colors/color-menu-entries.tsx'
import { TurnIntoOptions } from '../../actions/turn-into/turn-into-dropdown.tsx'
import { belongingTo } from '../../ui/floating/editor-focus.ts'
import { MoreVerticalIcon, PaintBucketIcon, Repeat2Icon } from '../../ui/icons.ts'
import { Button, ButtonGroup } from '../../ui/primitives/button.tsx'
import { Card, CardBody, CardGroupLabel, CardItemGroup } from '../../ui/primitives/card.tsx'
import {
  EditorDropdownMenu,
  EditorDropdownMenuContent,
  EditorDropdownMenuItem,
  EditorDropdownMenuSub,
  EditorDropdownMenuSubContent,
  EditorDropdownMenuSubTrigger,
  EditorDropdownMenuTrigger
} from '../../ui/primitives/dropdown-menu.tsx'
import { Separator } from '../../ui/primitives/separator.tsx'
import { SubmenuLabel, type SubmenuLabelProps } from '../../ui/primitives/submenu-label.tsx'
import { useContextEditor } from '../../ui/use-editor-instance.ts'

/**
 * Also given to the color entries, so it is more than a prefix for the texts here.
 */
const SCOPE = 'noteCanvasEditorMobileToolbar'
/**
 * Shared by the menu and its submenus, so that both keep the same distance when they would collide
 * with an edge.
 */
const EDGE_GAP = 8

/**
 * For example, "color" is looked up as "pkg-editor:noteCanvasEditorMobileToolbar.color". The text
 * for Delete has a shared key and so goes past this.
 */
const textOf = (key: string, english: string) => translate(`pkg-editor:${SCOPE}.${key}`, english)

/** What can be done with the block at the selection. */
export function BlockOptionsMenu({ editor }: { editor: Editor }) {
  // Held here because two things open the menu: its own trigger, and a click whose detail is 0. A
  // mouse click has a detail of 1 or more and changes nothing through that handler.
  const [isOpen, setIsOpen] = useState(false)

  function returnToText(event: Event) {
    // Without this the menu would put the focus on its trigger when it closes.
    event.preventDefault()
    // The editor may have been destroyed while the menu was open, and then there is no view to
    // focus.
    if (!editor.isDestroyed) editor.view.focus()
  }

  return (
    <EditorDropdownMenu modal open={isOpen} onOpenChange={setIsOpen}>
      <EditorDropdownMenuTrigger asChild>
        <Button
          data-style="ghost"
          data-appearance="subdued"
          aria-label={textOf('blockOptions', 'Block options')}
          // The trigger itself opens only on a real press, and the toolbar's Enter is a bare click.
          onClick={({ detail }) => detail === 0 && setIsOpen(true)}
        >
          <MoreVerticalIcon className="editor-button-icon" />
        </Button>
      </EditorDropdownMenuTrigger>
      <EditorDropdownMenuContent portal collisionPadding={EDGE_GAP} onCloseAutoFocus={returnToText} {...belongingTo(editor)}>
        <BlockOptionsMenuContent editor={editor} />
      </EditorDropdownMenuContent>
    </EditorDropdownMenu>
  )
}

function BlockOptionsMenuContent({ editor }: { editor: Editor }) {
  // Its flags decide on the color, kind and reset entries. Duplicate, copy, link and delete are
  // rendered whatever the block is.
  const block = useBlockOptions(editor)
  // Reset formatting is not given this, so it keeps its button's own default.
  const showShortcut = !useIsNarrowViewport()

  return (
    <Card>
      <CardBody>
        <CardItemGroup>
          <CardGroupLabel>{block.label}</CardGroupLabel>
          <ButtonGroup>
            {block.hasColorActions && <ColorSubmenu />}
            {block.hasTransformActions && <TurnIntoSubmenu />}
            {block.hasResetFormatting && <Entry as={ResetAllFormattingButton} text={textOf('resetFormatting', 'Reset formatting')} />}
          </ButtonGroup>
        </CardItemGroup>
        {block.hasAnyActionGroups && <Separator orientation="horizontal" />}
        <ButtonGroup>
          <Entry as={DuplicateButton} showShortcut={showShortcut} text={textOf('duplicateNode', 'Duplicate node')} />
          <Entry as={CopyToClipboardButton} showShortcut={showShortcut} text={textOf('copyToClipboard', 'Copy to clipboard')} />
          <Entry as={CopyAnchorLinkButton} showShortcut={showShortcut} text={textOf('copyAnchorLink', 'Copy anchor link')} />
        </ButtonGroup>
        <Separator orientation="horizontal" />
        <Separator orientation="horizontal" />
        <ButtonGroup>
          <Entry as={DeleteNodeButton} showShortcut={showShortcut} text={translate('shared:actions.delete', 'Delete')} />
        </ButtonGroup>
      </CardBody>
    </Card>
  )
}

/**
 * Makes one element both the menu item and the action's button. The props are spread last, so an
 * entry could still ask for its tooltip.
 */
function Entry({ as: ActionButton, ...props }: ActionButtonProps & { as: ComponentType<ActionButtonProps> }) {
  return (
    <EditorDropdownMenuItem asChild>
      <ActionButton showTooltip={false} {...props} />
    </EditorDropdownMenuItem>
  )
}

/**
 * Defined outside any render, so that its identity stays the same. A component made anew in each
 * render would have React mount the entries again. It takes a single element as its child, which
 * becomes the item.
 */
const ButtonItem = ({ children }: { children: ReactNode }) => <EditorDropdownMenuItem asChild>{children}</EditorDropdownMenuItem>

function ColorSubmenu() {
  return (
    <Submenu icon={PaintBucketIcon} label={textOf('color', 'Color')}>
      <Card>
        <CardBody>
          <ColorMenuEntries scope={SCOPE} Item={ButtonItem} />
        </CardBody>
      </Card>
    </Submenu>
  )
}

/**
 * Unlike the color entries, the options get no card from here.
 */
function TurnIntoSubmenu() {
  return (
    <Submenu icon={Repeat2Icon} label={textOf('turnInto', 'Turn into')}>
      <TurnIntoOptions />
    </Submenu>
  )
}

/**
 * All props but the children go to the label. The editor comes from the context and not from a
 * prop, so a submenu has to be rendered where that context is provided.
 */
function Submenu({ children, ...label }: SubmenuLabelProps & { children: ReactNode }) {
  return (
    <EditorDropdownMenuSub>
      <EditorDropdownMenuSubTrigger asChild>
        <Button data-style="ghost" data-appearance="subdued">
          <SubmenuLabel {...label} />
        </Button>
      </EditorDropdownMenuSubTrigger>
      <EditorDropdownMenuSubContent collisionPadding={EDGE_GAP} {...belongingTo(useContextEditor())}>
        {children}
      </EditorDropdownMenuSubContent>
    </EditorDropdownMenuSub>
  )
}
