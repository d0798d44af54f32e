/*
 * Opens real menus and popovers, lets a dialog open beside or inside them, and checks which of
 * them close. An overlay gets onto the shared list of open ones through an effect, and an opening
 * dialog runs through that list. So the overlay has to be on screen before the dialog is.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useState, type ReactNode } from 'react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { AlertDialog, AlertDialogContent, AlertDialogDescription, AlertDialogTitle } from '../alert-dialog/alert-dialog.tsx'
import { Dialog, DialogContent, DialogDescription, DialogTitle, DialogTrigger } from '../dialog/dialog.tsx'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../dropdown-menu/dropdown-menu.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../popover/popover.tsx'
import { dismissTransientOverlays, type DismissibleOverlayOptions } from './transient-overlays.ts'

// Unmounting also takes overlays that are still open off the module's list, which outlives a
// single test.
afterEach(cleanup)

function SamplePopover({ children, ...options }: DismissibleOverlayOptions & { children?: ReactNode }) {
  return (
    <Popover {...options}>
      <PopoverTrigger>Share</PopoverTrigger>
      <PopoverContent>
        <p>The link</p>
        {children}
      </PopoverContent>
    </Popover>
  )
}

const signIn = (
  <Dialog open>
    <DialogContent>
      <DialogTitle>Sign in</DialogTitle>
      <DialogDescription>Your session has ended.</DialogDescription>
    </DialogContent>
  </Dialog>
)

/** Shows something that is open, then a dialog beside it. */
function openDialogBeside(overlay: ReactNode, dialog = signIn) {
  // The overlay is rendered alone first, so that it is registered by the time the dialog opens. It
  // keeps its place as first child in the second render, so React keeps its state too.
  const page = render(<>{overlay}</>)
  // Without this check, an overlay that never opened would pass for one that was closed.
  expect(screen.getByText('The link')).toBeTruthy()
  page.rerender(
    <>
      {overlay}
      {dialog}
    </>
  )
}

describe('what is open when a dialog opens', () => {
  it('closes when its owner holds the state', () => {
    const onOpenChange = vi.fn<(open: boolean) => void>()
    function Owner() {
      const [isOpen, setIsOpen] = useState(true)
      // The mock both records the call and sets the owner's state, so the popover really closes.
      onOpenChange.mockImplementation(setIsOpen)
      return <SamplePopover open={isOpen} onOpenChange={onOpenChange} />
    }
    openDialogBeside(<Owner />)
    // One call and no more: the popover tells its owner, and leaves the list once `open` is false.
    expect(onOpenChange.mock.calls).toEqual([[false]])
    expect(screen.queryByText('The link')).toBeNull()
  })

  // Here no `open` is passed, so the dismissal sets the hook's own state. The entry is named "The
  // link" because the helper looks for that text.
  it('closes when it holds the state itself, also for an alert dialog', () => {
    openDialogBeside(
      <DropdownMenu defaultOpen>
        <DropdownMenuTrigger>More</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem>The link</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>,
      <AlertDialog open>
        <AlertDialogContent>
          <AlertDialogTitle>Delete?</AlertDialogTitle>
          <AlertDialogDescription>For good.</AlertDialogDescription>
        </AlertDialogContent>
      </AlertDialog>
    )
    expect(screen.queryByText('The link')).toBeNull()
  })

  // With `open` set and no `onOpenChange`, the popover is never registered, so the dialog finds
  // nothing to dismiss.
  it('stays when its owner could not be told', () => {
    openDialogBeside(<SamplePopover open />)
    expect(screen.getByText('The link')).toBeTruthy()
  })

  // The dialog is rendered within the popover's content, so closing the popover would take the
  // dialog away with it.
  it('stays when it is meant to, as when the dialog is its own', async () => {
    render(
      <SamplePopover defaultOpen dismissOnDialogOpen={false}>
        <Dialog>
          <DialogTrigger>Ask first</DialogTrigger>
          <DialogContent>
            <DialogTitle>Share with everyone?</DialogTitle>
            <DialogDescription>They can read the notes.</DialogDescription>
          </DialogContent>
        </Dialog>
      </SamplePopover>
    )
    await userEvent.click(screen.getByText('Ask first'))
    expect(screen.getByText('Share with everyone?')).toBeTruthy()
    expect(screen.getByText('The link')).toBeTruthy()
  })
})

it('forgets an overlay that the user has closed', async () => {
  const onOpenChange = vi.fn<(open: boolean) => void>()
  render(<SamplePopover defaultOpen onOpenChange={onOpenChange} />)
  await userEvent.keyboard('{Escape}')
  dismissTransientOverlays()
  // The one call comes from Escape. An entry left on the list would have made it two.
  expect(onOpenChange).toHaveBeenCalledTimes(1)
})
