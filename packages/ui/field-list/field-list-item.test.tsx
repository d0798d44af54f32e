/*
 * Checks which clicks inside a field row reach onRowClick, and that each counts once.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { FieldListItem } from './field-list-item.tsx'

afterEach(cleanup)

// The label is itself a button that calls onRowClick, so the first case would give 2 if the row
// did not ignore clicks on buttons.
it.each([
  { pressed: 'Owner', disabled: false, calls: 1 },
  { pressed: 'Ada', disabled: false, calls: 1 },
  { pressed: 'Clear', disabled: false, calls: 0 },
  { pressed: 'Who leads it', disabled: false, calls: 0 },
  { pressed: 'Owner', disabled: true, calls: 0 }
])('a click on "$pressed" is $calls clicks on the row (disabled: $disabled)', async ({ pressed, disabled, calls }) => {
  const onRowClick = vi.fn()
  render(
    <FieldListItem label="Owner" labelDescription="Who leads it" disabled={disabled} onRowClick={onRowClick}>
      <span>Ada</span>
      <button>Clear</button>
    </FieldListItem>,
    { wrapper: TooltipProvider }
  )
  // The description is only an aria-label, which getByText cannot find. queryByRole returns null
  // for the other names, so they fall through to the text.
  await userEvent.click(screen.queryByRole('img', { name: pressed }) ?? screen.getByText(pressed))
  expect(onRowClick).toHaveBeenCalledTimes(calls)
})
