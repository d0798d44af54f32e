/*
 * Drives a small command list through typing, arrow keys and the clear button, and checks what is
 * chosen and which row the field announces.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { Command, CommandEmpty, CommandInput, CommandItem, CommandList } from './command.tsx'

afterEach(cleanup)

it('finds, chooses and clears from the keyboard', async () => {
  const onSelect = vi.fn<(value: string) => void>()
  function Palette() {
    // The clear button appears only for a field with both a value and a change handler, so the
    // text is held here.
    const [search, setSearch] = useState('')
    return (
      <TooltipProvider>
        <Command label="Commands">
          <CommandInput value={search} onValueChange={setSearch} clearable />
          <CommandList>
            <CommandEmpty>Nothing found.</CommandEmpty>
            <CommandItem onSelect={onSelect}>Rename</CommandItem>
            <CommandItem disabled onSelect={onSelect}>
              Delete
            </CommandItem>
            <CommandItem onSelect={onSelect}>Copy link</CommandItem>
          </CommandList>
        </Command>
      </TooltipProvider>
    )
  }
  render(<Palette />)
  expect(screen.queryByRole('button')).toBeNull()
  // Focus stays in the field, so the highlighted row is known only by the id the field points to.
  // Without that attribute the lookup finds nothing and gives undefined.
  const announced = () => document.getElementById(screen.getByRole('combobox').getAttribute('aria-activedescendant') ?? '')?.textContent
  // The highlight can be set after the first render, hence the wait.
  await vi.waitFor(() => expect(announced()).toBe('Rename'))
  screen.getByRole('combobox').focus()
  await userEvent.keyboard('{ArrowDown}{Enter}')
  // From "Rename" the arrow skips the disabled "Delete" and lands on "Copy link".
  expect(onSelect.mock.calls).toEqual([['Copy link']])
  await userEvent.keyboard('xyz')
  expect(screen.getByText('Nothing found.')).toBeTruthy()
  expect(screen.getByRole('combobox').getAttribute('aria-activedescendant')).toBeNull()
  await userEvent.click(screen.getByRole('button', { name: 'Clear search' }))
  // The disabled row is counted too.
  expect(screen.getAllByRole('option')).toHaveLength(3)
})
