/*
 * Lays out the controls for a selection in one row: the kind of block, the marks, the image
 * controls, then link and color. It keeps no state and hands no editor down.
 */
import { ColorTextPopover } from '../actions/colors/color-text-popover.tsx'
import { ImageNodeToolbarGroup } from '../actions/images/image-node-toolbar-group.tsx'
import { LinkPopover } from '../actions/link-popover.tsx'
import { MarkButton } from '../actions/mark.tsx'
import { TurnIntoDropdown } from '../actions/turn-into/turn-into-dropdown.tsx'
import { ToolbarGroup, ToolbarSeparator } from '../ui/primitives/toolbar.tsx'
import { SelectionToolbar } from './selection-toolbar.tsx'

/** What can be done with the selected text or image. */
export function FloatingFormattingToolbar() {
  // The image group takes no flag from here, while the other controls are told to hide when they
  // are unavailable. The link popover is also told not to open merely because a link is active.
  return (
    <SelectionToolbar>
      <ToolbarGroup>
        <TurnIntoDropdown hideWhenUnavailable />
      </ToolbarGroup>
      <ToolbarSeparator />
      <ToolbarGroup>
        <MarkButton type="bold" hideWhenUnavailable />
        <MarkButton type="italic" hideWhenUnavailable />
        <MarkButton type="strike" hideWhenUnavailable />
        <MarkButton type="underline" hideWhenUnavailable />
      </ToolbarGroup>
      <ToolbarSeparator />
      <ToolbarGroup>
        <ImageNodeToolbarGroup />
      </ToolbarGroup>
      <ToolbarGroup>
        <LinkPopover hideWhenUnavailable autoOpenOnLinkActive={false} />
        <ColorTextPopover hideWhenUnavailable />
      </ToolbarGroup>
    </SelectionToolbar>
  )
}
