/*
 * Checks the behaviour of `Button` and `IconButton` in a rendered DOM: form submission, the
 * loading link, the count, the accessible name and the keyboard path of the hover popover. What is
 * asserted is attributes, focus and calls, not classes.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { Trash2 } from 'lucide-react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { Button } from './button.tsx'
import { IconButton } from './icon-button.tsx'

// Unmounts what a test rendered, so that queries over the whole document don't find the buttons of
// the test before.
afterEach(cleanup)

describe('a button', () => {
  it('submits a form only when asked to', async () => {
    // Cancelling the event keeps the form from being really submitted, which the test DOM is not
    // there to do.
    const onSubmit = vi.fn<(event: { preventDefault: () => void }) => void>((event) => event.preventDefault())
    render(
      <form onSubmit={onSubmit}>
        <Button>Add a row</Button>
        <Button type="submit">Save</Button>
      </form>
    )
    await userEvent.click(screen.getByText('Add a row'))
    expect(onSubmit).not.toHaveBeenCalled()
    await userEvent.click(screen.getByText('Save'))
    expect(onSubmit).toHaveBeenCalledOnce()
  })

  it('as a link is out of reach while it loads', () => {
    const onClick = vi.fn<() => void>()
    render(
      <Button asChild isLoading>
        <a href="#there" onClick={onClick}>
          Open
        </a>
      </Button>
    )
    const link = screen.getByText('Open')
    // `fireEvent` returns false when a handler cancelled the event, so this shows that the link
    // would not be followed.
    expect(fireEvent.click(link)).toBe(false)
    expect(onClick).not.toHaveBeenCalled()
    expect(link.tabIndex).toBe(-1)
    expect(link.getAttribute('aria-disabled')).toBe('true')
  })

  // `NaN` belongs here because every comparison with it is false, so `count > 0` turns it away
  // like 0 and -1.
  it.each([
    [3, '3'],
    [0, undefined],
    [-1, undefined],
    [Number.NaN, undefined]
  ])('with a count of %s shows %s', (count, shown) => {
    render(<Button count={count}>Filters</Button>)
    // Without a count there is no element, and the optional chaining gives the `undefined`
    // expected in the table.
    expect(document.querySelector('[data-slot="button-count"]')?.textContent).toBe(shown)
  })
})

describe('an icon button', () => {
  it('is named by its tooltip, or by a name of its own', () => {
    render(
      <TooltipProvider>
        <IconButton icon={Trash2} tooltip="Delete" />
        <IconButton icon={Trash2} tooltip="Delete" aria-label="Delete the meeting" />
      </TooltipProvider>
    )
    // Both buttons have the same tooltip; only the second has an `aria-label`, which wins over it.
    expect(screen.getAllByRole('button').map((button) => button.getAttribute('aria-label'))).toEqual(['Delete', 'Delete the meeting'])
  })

  it('opens its hover popover from the keyboard and moves into it', async () => {
    render(<IconButton icon={Trash2} aria-label="Filter" popoverTrigger="hover" popoverContent={<button type="button">Apply</button>} />)
    const button = screen.getByRole('button', { name: 'Filter' })
    button.focus()
    await userEvent.keyboard(' ')
    expect(button.getAttribute('aria-expanded')).toBe('true')
    // The focus moves in a timer after the popover has rendered, so it has to be waited for.
    await vi.waitFor(() => expect(document.activeElement?.textContent).toBe('Apply'))

    // The focus is inside the popover by now, but the key handler sits on the button.
    button.focus()
    await userEvent.keyboard(' ')
    expect(button.getAttribute('aria-expanded')).toBe('false')
  })
})
