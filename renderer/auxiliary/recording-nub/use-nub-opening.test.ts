/*
 * Drives the opening hook with fake timers, changing pointer presence and sending stray pointer
 * moves. Only a change of presence may close the widget.
 */
import { act, fireEvent, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useNubOpening } from './use-nub-opening.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('stays open for as long as the pointer rests on it, also when word of an earlier movement comes late', () => {
  const { result, rerender } = renderHook((isPointerPresent) => useNubOpening({ mode: 'idle', edge: 'right' }, isPointerPresent), {
    initialProps: false
  })
  const isOpenAfter = (change: () => void): boolean => {
    act(change)
    // One second is well past the hook's 100 ms lock and 32 ms grace, so any scheduled close has
    // run.
    act(() => void vi.advanceTimersByTime(1000))
    return result.current.isExpanded
  }
  expect(isOpenAfter(() => rerender(true))).toBe(true)
  expect(isOpenAfter(() => void fireEvent.pointerMove(document.documentElement))).toBe(true)
  expect(isOpenAfter(() => rerender(false))).toBe(false)
})
