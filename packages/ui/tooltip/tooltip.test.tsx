/*
 * Renders controls inside a provider and looks for an element with the role tooltip after focus,
 * hover or a press. Focus opens without a delay, so those cases run on the real clock; hover
 * waits, so those cases fake the clock before rendering and then advance it. In several tables the
 * parameter doubles as the expected result.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { Switch } from '../switch/switch.tsx'
import { CollapsedLabelTooltip } from './collapsed-label-tooltip.tsx'
import { ConditionalTooltip } from './conditional-tooltip.tsx'
import { TooltipProvider } from './tooltip.tsx'

afterEach(() => {
  // Unmounting comes first, while the fake clock that pending tooltip timers belong to is still in
  // place.
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('a tooltip', () => {
  it.each([true, false])('opens for the keyboard unless the page has that switched off: %s', (disableFocusOpen) => {
    const onFocus = vi.fn<() => void>()
    render(
      <TooltipProvider disableFocusOpen={disableFocusOpen}>
        <ConditionalTooltip show message="Says more">
          <button type="button" onFocus={onFocus}>
            Save
          </button>
        </ConditionalTooltip>
      </TooltipProvider>
    )
    act(() => screen.getByRole('button').focus())
    // The trigger swaps its focus handler when opening by focus is off; the button's own must
    // still run, and not twice.
    expect(onFocus).toHaveBeenCalledOnce()
    expect(screen.queryByRole('tooltip') === null).toBe(disableFocusOpen)
  })

  it.each([true, false])('does not stay beside the menu that a press opens: %s', (isPressed) => {
    vi.useFakeTimers()
    // Preventing the default makes the primitive skip its own pointerdown handling, so what
    // cancels the tooltip is the blur handler that TriggerElement calls afterwards.
    render(
      <TooltipProvider>
        <ConditionalTooltip show message="Says more">
          <button type="button" onPointerDown={(event) => event.preventDefault()} />
        </ConditionalTooltip>
      </TooltipProvider>
    )
    fireEvent.pointerMove(screen.getByRole('button'))
    if (isPressed) fireEvent.pointerDown(screen.getByRole('button'))
    act(() => void vi.advanceTimersByTime(2000))
    expect(screen.queryByRole('tooltip') === null).toBe(isPressed)
  })

  it.each([{ role: 'status' }, { 'aria-disabled': true }])('shows, and stays, also where a press leads nowhere: %o', (props) => {
    vi.useFakeTimers()
    render(
      <TooltipProvider>
        <ConditionalTooltip show message="Says more">
          <button type="button" {...props}>
            <svg data-testid="icon" />
          </button>
        </ConditionalTooltip>
      </TooltipProvider>
    )
    const icon = screen.getByTestId('icon')
    const press = () => {
      for (const event of [fireEvent.pointerDown, fireEvent.pointerUp, fireEvent.click]) event(icon)
      act(() => void vi.advanceTimersByTime(2000))
      return screen.queryByRole('tooltip')
    }
    fireEvent.pointerMove(icon)
    // The first press meets a tooltip still waiting to open, the second one already open; neither
    // may end it.
    expect([press(), press()]).not.toContain(null)
  })

  it('leaves the state of its control alone', () => {
    render(
      <TooltipProvider>
        <ConditionalTooltip show message="Says more">
          <Switch checked aria-label="Sync" />
        </ConditionalTooltip>
      </TooltipProvider>
    )
    // A closed tooltip's trigger has the data-state "closed", which must not reach the switch.
    expect(screen.getByRole('switch').dataset.state).toBe('checked')
  })

  // The first two rows sit on either side of the 768 pixel breakpoint; the third shows that an
  // always hidden label needs its tooltip in a wide window too.
  it.each([
    { width: 767, isLabelAlwaysHidden: false, hasTooltip: true },
    { width: 768, isLabelAlwaysHidden: false, hasTooltip: false },
    { width: 768, isLabelAlwaysHidden: true, hasTooltip: true }
  ])('stands in for a hidden label: $width px wide, always hidden $isLabelAlwaysHidden', ({ width, isLabelAlwaysHidden, hasTooltip }) => {
    vi.stubGlobal('innerWidth', width)
    render(
      <TooltipProvider>
        <CollapsedLabelTooltip label="Filters" isLabelAlwaysHidden={isLabelAlwaysHidden}>
          <button type="button" aria-label="Filter" />
        </CollapsedLabelTooltip>
      </TooltipProvider>
    )
    act(() => screen.getByRole('button').focus())
    expect(screen.queryByRole('tooltip') !== null).toBe(hasTooltip)
  })
})
