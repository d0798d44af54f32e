/*
 * Checks the label widths as plain arithmetic, then renders whole steppers to see which steps act
 * as buttons and when `autoSize` changes to dots.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { MouseEvent } from 'react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { calculateLabelWidth } from './stepper-layout.ts'
import { Stepper } from './stepper.tsx'

const user = userEvent.setup()
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

// Four steps on 400 pixels have segments of 400 / 3 = 133.33. Less the gap of 5 that is 128.33,
// and half a segment less 5 is 61.67. A single step gets 100 - 2 = 98.
it.each([
  [4, 400, false, [128.33, 128.33, 61.67, 61.67]],
  [4, 400, true, [61.67, 128.33, 128.33, 61.67]],
  [2, 100, false, [45, 45]],
  [1, 100, false, [98]]
])('shares the room of %i steps on %i pixels among their labels (centred: %s)', (count, width, isCentred, widths) => {
  const shares = widths.map((_, position) => calculateLabelWidth(position, count, width, isCentred))
  expect(shares.map((share) => Math.round(Number(share) * 100) / 100)).toEqual(widths)
})

describe('a step', () => {
  it('that does something is a button', async () => {
    const onClick = vi.fn<(event: MouseEvent) => void>()
    const steps = [{ label: 'Upload', onClick }, { label: 'Share', onClick, disabled: true }, { label: 'Done' }]
    render(<Stepper steps={steps} />, { wrapper: TooltipProvider })
    await user.tab()
    // Enter and the space each activate the step, hence two calls.
    await user.keyboard('{Enter} ')
    expect(onClick).toHaveBeenCalledTimes(2)
    const event = onClick.mock.lastCall![0]
    expect([event.type, event.clientX]).toEqual(['click', 0])
    expect(event.target === screen.getByRole('button', { name: 'Upload' })).toBe(true)
    // Neither the disabled step nor the one without `onClick` takes focus, so the next tab leaves
    // the stepper.
    await user.tab()
    expect(document.activeElement === document.body).toBe(true)
    await user.click(screen.getByText('Share'))
    expect(onClick).toHaveBeenCalledTimes(2)
  })

  it.each([
    [199, 'minimized'],
    [200, 'drawn in full']
  ])('of five on %i pixels is %s', (width, look) => {
    // The stepper measures itself as soon as its element is attached, so the mock has to come
    // before the render. 199 / 5 = 39.8 is below the minimum of 40, and 200 / 5 just meets it.
    vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockReturnValue(width)
    render(<Stepper autoSize steps={Array.from({ length: 5 }, () => ({ label: 'Step' }))} />, { wrapper: TooltipProvider })
    expect(screen.queryAllByText('Step')).toHaveLength(look === 'minimized' ? 0 : 5)
    expect(screen.queryAllByRole('img', { name: 'Step' })).toHaveLength(look === 'minimized' ? 5 : 0)
  })
})
