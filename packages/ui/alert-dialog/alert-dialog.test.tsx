import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogTitle
} from './alert-dialog.tsx'

afterEach(cleanup)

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
  expect(onOpenChange.mock.calls).toEqual([[false]])
})
