/*
 * Nests a command list in dialog content without padding, passing hideCloseButton to the content
 * and the other props to the dialog itself.
 */
import type { ComponentProps } from 'react'
import { Dialog, DialogContent } from '../dialog/dialog.tsx'
import { Command } from './command.tsx'

/** A command list in a dialog, near the top of the window. */
export function CommandDialog({ hideCloseButton, children, ...props }: ComponentProps<typeof Dialog> & { hideCloseButton?: boolean }) {
  // A group that follows a visible one drops its top padding, so the paddings don't add up.
  return (
    <Dialog {...props}>
      <DialogContent hideCloseButton={hideCloseButton} className="top-[20%] translate-y-0 overflow-hidden p-0 sm:max-w-[640px]">
        <Command className="**:[[cmdk-group]]:px-2 [&_[cmdk-group]:not([hidden])~[cmdk-group]]:pt-0">{children}</Command>
      </DialogContent>
    </Dialog>
  )
}
