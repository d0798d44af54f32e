/*
 * Opens each kind of overlay twice, once by mouse out of a text field and once by keyboard from
 * its button, and checks where the focus is after Escape.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from '../dropdown-menu/dropdown-menu.tsx'
import { Popover, PopoverContent, PopoverTrigger } from '../popover/popover.tsx'

afterEach(cleanup)

const menu = (
  <DropdownMenu>
    <DropdownMenuTrigger>More</DropdownMenuTrigger>
    <DropdownMenuContent>
      <DropdownMenuItem>Copy</DropdownMenuItem>
    </DropdownMenuContent>
  </DropdownMenu>
)
const popover = (modal: boolean) => (
  <Popover modal={modal}>
    <PopoverTrigger>More</PopoverTrigger>
    <PopoverContent>
      <input aria-label="Search" />
    </PopoverContent>
  </Popover>
)

it.each([
  ['a menu', menu],
  ['a popover', popover(false)],
  ['a modal popover', popover(true)]
])('who opens %s while writing goes on writing, and who came by Tab is back at its button', async (_, overlay) => {
  render(
    <>
      <textarea aria-label="Note" />
      {overlay}
    </>
  )
  const [note, more] = [screen.getByLabelText<HTMLTextAreaElement>('Note'), screen.getByText('More')]
  await userEvent.type(note, 'We ')
  await userEvent.click(more)
  // Waits until the focus has moved into the panel; before that, Escape would not test a return
  // from it.
  await vi.waitFor(() => expect([note, more, document.body]).not.toContain(document.activeElement))
  // Nothing is awaited between Escape and the first letter, so the field must have the focus back
  // at once, or "agree." would be lost.
  await userEvent.keyboard('{Escape}agree.')
  expect(note.value).toBe('We agree.')

  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect([note, more, document.body]).not.toContain(document.activeElement))
  await userEvent.keyboard('{Escape}')
  // The button gets its focus back later than the field does, hence the wait.
  await vi.waitFor(() => expect(document.activeElement).toBe(more))
})
