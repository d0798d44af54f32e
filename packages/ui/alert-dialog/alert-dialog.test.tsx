/*
 * Mounts the alert dialog and drives it by pointer and keyboard, checking where the focus lies and
 * which close requests reach the owner. One case holds `open` fixed and records the calls; the
 * other keeps the state in a small page, so the dialog really opens and closes.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../dropdown-menu/dropdown-menu.tsx'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogTitle
} from './alert-dialog.tsx'

afterEach(cleanup)

// The action stands before Cancel in the markup, so focus on Cancel can't come from being the
// first button.
it('waits on Cancel for an answer, and a click beside it is none', async () => {
  const onOpenChange = vi.fn<(open: boolean) => void>()
  render(
    <AlertDialog open onOpenChange={onOpenChange}>
      <AlertDialogContent>
        <AlertDialogTitle>Delete this meeting?</AlertDialogTitle>
        <AlertDialogDescription>This can't be undone.</AlertDialogDescription>
        <AlertDialogAction>Delete</AlertDialogAction>
        <AlertDialogCancel>Cancel</AlertDialogCancel>
      </AlertDialogContent>
    </AlertDialog>
  )
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Cancel'))
  fireEvent.pointerDown(screen.getByTestId('alert-dialog-overlay'))
  fireEvent.click(screen.getByTestId('alert-dialog-overlay'))
  expect(onOpenChange).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  // Exactly one call with `false`: Escape asks the owner to close, and as `open` is fixed the
  // dialog itself stays.
  expect(onOpenChange.mock.calls).toEqual([[false]])
})

it('gives the focus back to the menu that it was opened from', async () => {
  function Page() {
    const [isOpen, setIsOpen] = useState(false)
    return (
      <>
        <DropdownMenu>
          <DropdownMenuTrigger>More</DropdownMenuTrigger>
          <DropdownMenuContent>
            <DropdownMenuItem onSelect={() => setIsOpen(true)}>Delete</DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
        <AlertDialog open={isOpen} onOpenChange={setIsOpen}>
          <AlertDialogContent>
            <AlertDialogTitle>Delete this meeting?</AlertDialogTitle>
            <AlertDialogDescription>This can't be undone.</AlertDialogDescription>
            <AlertDialogCancel>Cancel</AlertDialogCancel>
          </AlertDialogContent>
        </AlertDialog>
      </>
    )
  }
  render(<Page />)
  await userEvent.tab()
  // The first Enter opens the menu from its trigger with the item focused; the second picks
  // Delete, which opens the dialog.
  await userEvent.keyboard('{Enter}{Enter}')
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Cancel'))
  await userEvent.keyboard('{Escape}')
  // The item that opened the dialog is gone with its menu, so the trigger takes the focus.
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('More'))
})
