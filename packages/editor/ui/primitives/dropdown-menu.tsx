/*
 * Gives the Radix dropdown menu the editor's classes and defaults. The root, trigger, item and sub
 * parts are passed on with little or no change, while both content components go through one
 * helper that decides whether they are drawn in a portal.
 */
import { DropdownMenu } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { joinClassNames } from '../join-class-names.ts'

/**
 * Not modal unless the caller says so, which leaves the page around an open menu usable.
 */
export const EditorDropdownMenu = (props: ComponentProps<typeof DropdownMenu.Root>) => <DropdownMenu.Root modal={false} {...props} />
export const EditorDropdownMenuTrigger = DropdownMenu.Trigger
export const EditorDropdownMenuItem = DropdownMenu.Item
export const EditorDropdownMenuSub = DropdownMenu.Sub
export const EditorDropdownMenuSubTrigger = DropdownMenu.SubTrigger

type Portal = boolean | ComponentProps<typeof DropdownMenu.Portal>

/**
 * `true` makes a portal with the defaults of Radix, an object becomes the portal's props, and
 * `false` draws the content in place.
 */
const through = (portal: Portal, content: ReactNode) =>
  portal ? <DropdownMenu.Portal {...(portal === true ? {} : portal)}>{content}</DropdownMenu.Portal> : content

/** When it closes, the focus stays where the chosen action has put it. */
export function EditorDropdownMenuContent({
  className,
  portal = false,
  ...props
}: ComponentProps<typeof DropdownMenu.Content> & { portal?: Portal }) {
  return through(
    portal,
    <DropdownMenu.Content
      sideOffset={4}
      onCloseAutoFocus={(event) => event.preventDefault()}
      className={joinClassNames('editor-dropdown-menu', className)}
      {...props}
    />
  )
}

/**
 * Drawn in a portal by default, unlike the main content, so that a menu that clips its overflow
 * does not cut it off.
 */
export function EditorDropdownMenuSubContent({
  className,
  portal = true,
  ...props
}: ComponentProps<typeof DropdownMenu.SubContent> & { portal?: Portal }) {
  return through(portal, <DropdownMenu.SubContent className={joinClassNames('editor-dropdown-menu', className)} {...props} />)
}
