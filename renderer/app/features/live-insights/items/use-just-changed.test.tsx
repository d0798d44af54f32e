/*
 * Checks `useJustChanged` on fake timers, moving the signature and the clock in small steps.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { useJustChanged } from './use-just-changed.ts'

afterEach(() => void vi.useRealTimers())

it('is true for the full time after each change, but not for what comes or goes', () => {
  vi.useFakeTimers()
  const { result, rerender } = renderHook((signature: string | null) => useJustChanged(signature), { initialProps: null as string | null })
  // Returns the hook's value once the new signature is drawn and `ms` have passed.
  function after(signature: string | null, ms = 0): boolean {
    rerender(signature)
    act(() => void vi.advanceTimersByTime(ms))
    return result.current
  }
  // Going from null to 'a' is an appearance, hence false. 'c' starts the time anew: still true at
  // 1599 ms, and false 1 ms later, at the default of 1600.
  expect([after('a'), after('b', 1000), after('c', 1599), after('c', 1)]).toEqual([false, true, true, false])
  expect([after('d'), after(null)]).toEqual([true, false])
})
