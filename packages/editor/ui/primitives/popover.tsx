import { Popover } from 'radix-ui'
import type { ComponentProps } from 'react'
import { joinClassNames } from '../join-class-names.ts'

export const EditorPopover = Popover.Root
export const EditorPopoverTrigger = Popover.Trigger

/** Without `usePortal` it is drawn in place, and so stays inside its toolbar. */
export function EditorPopoverContent({
  className,
  usePortal = true,
  ...props
}: ComponentProps<typeof Popover.Content> & { usePortal?: boolean }) {
  const content = <Popover.Content align="center" sideOffset={4} className={joinClassNames('editor-popover', className)} {...props} />
  return usePortal ? <Popover.Portal>{content}</Popover.Portal> : content
}
