/*
 * Checks the segmented control through the roles, names and pressed states that assistive
 * technology gets. The tests cover a pick against the owner's value, a segment with a reason for
 * being disabled, and a wholly disabled control.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { SegmentedControl, type SegmentedControlProps } from './segmented-control.tsx'

const user = userEvent.setup()
// The queries search the whole document, so a control left from an earlier test would match twice.
afterEach(cleanup)

const segments = [
  { value: 'notes', label: 'Notes' },
  { value: 'summary', tooltip: 'What was said in short', icon: '✦' },
  { value: 'video', label: 'Video', disabled: true, disabledReason: 'Nothing was filmed' }
]
/**
 * The props come last, so a test can replace the value or the segments.
 */
const controlOf = (props: SegmentedControlProps) => <SegmentedControl segments={segments} value="notes" {...props} />
const pressed = () => screen.getAllByRole('button', { pressed: true }).map((button) => button.textContent)

it('shows a pick at once and then follows its owner', async () => {
  const onChange = vi.fn()
  const { rerender } = render(controlOf({ onChange }), { wrapper: TooltipProvider })
  await user.click(screen.getByRole('button', { name: 'What was said in short' }))
  // The click left the focus on the button, so the space key picks the same segment again and
  // onChange is told twice.
  await user.keyboard(' ')
  expect(onChange.mock.calls.map(([value]) => value)).toEqual(['summary', 'summary'])
  // The owner's value is still 'notes' here, so this is the control's own pick.
  expect(pressed()).toEqual(['✦'])
  rerender(controlOf({ onChange, value: 'video' }))
  expect(pressed()).toEqual(['Video'])
})

it('says why a segment cannot be picked', async () => {
  const onChange = vi.fn()
  render(controlOf({ onChange }), { wrapper: TooltipProvider })
  const video = screen.getByRole('button', { name: 'Video', description: 'Nothing was filmed' })
  expect(video.title).toBe('Nothing was filmed')
  await user.click(video)
  // The segment is marked with aria-disabled and not disabled, so it still takes the focus.
  expect(document.activeElement).toBe(video)
  expect(onChange).not.toHaveBeenCalled()
})

it('is out of reach while it is disabled', async () => {
  render(controlOf({ disabled: true }), { wrapper: TooltipProvider })
  await user.tab()
  expect(document.activeElement).toBe(document.body)
})
