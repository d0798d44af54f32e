/*
 * Drives the toast functions against a mounted `Toaster` on a fake clock, and checks what is on
 * screen and which callbacks were told. The `Toaster` is new for each test, but the toast module
 * and its map of ids live on between them.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createToast, dismissToast, type ToastOptions } from './toast.ts'
import { Toaster } from './toaster.tsx'

beforeEach(() => {
  vi.useFakeTimers({ shouldAdvanceTime: true })
  render(<Toaster />)
})

afterEach(() => {
  // Pending timers run while the `Toaster` is still mounted and the clock still fake, so that
  // leftover toasts can expire before the next test.
  act(() => void vi.runAllTimers())
  cleanup()
  vi.useRealTimers()
})

const show = (options: ToastOptions) => act(() => void createToast(options))
/** Lets time pass in steps, because the page redraws only between them. */
async function pass(milliseconds: number) {
  // Goes in whole steps of 100, so 250 would let 300 milliseconds pass.
  for (let passed = 0; passed < milliseconds; passed += 100) await act(() => vi.advanceTimersByTimeAsync(100))
}
const shown = (text: string) => screen.queryAllByText(text).length

describe('a toast', () => {
  it('stays as long as its kind says', async () => {
    // The 2,000 given here has no effect, since a destructive toast takes 10,000. After 5,000 it
    // is still there, while the other has gone at its default of 4,000; after 11,000 both are
    // gone.
    show({ title: 'Failed', variant: 'destructive', duration: 2_000 })
    show({ title: 'Saved', variant: 'success' })
    await pass(5_000)
    expect([shown('Failed'), shown('Saved')]).toEqual([1, 0])
    await pass(6_000)
    expect(shown('Failed')).toBe(0)
  })

  it('takes the place of the one with its id; an empty id is none', async () => {
    show({ id: 'sync', title: 'Old' })
    show({ id: 'sync', title: 'New' })
    // An empty id counts as none, so each call draws a random key and both toasts stay.
    show({ id: '', title: 'Same' })
    show({ id: '', title: 'Same' })
    await pass(100)
    expect([shown('Old'), shown('New'), shown('Same')]).toEqual([0, 1, 2])
  })

  it('tells how it went, then that it is gone', async () => {
    const told: string[] = []
    const callbacks = {
      onAutoClose: () => told.push('time'),
      onDismiss: () => told.push('dismissed'),
      onOpenChange: (open: boolean) => told.push(`open ${open}`)
    }
    show({ title: 'Timed', ...callbacks })
    await pass(5_000)
    // `splice(0)` empties the list while reading it, so the later check sees only what the second
    // toast told.
    expect(told.splice(0)).toEqual(['time', 'open false'])

    show({ title: 'Closed', duration: Infinity, ...callbacks })
    await pass(100)
    // User events wait on timers between their actions, and would stall unless they can advance
    // the fake clock themselves.
    await userEvent.setup({ advanceTimers: vi.advanceTimersByTime }).click(screen.getByLabelText(/close/i))
    await pass(1_000)
    expect(told).toEqual(['dismissed', 'open false'])
  })

  it('stays when its action is pressed and goes when it is dismissed', async () => {
    const onClick = vi.fn<() => void>()
    show({ id: 'regenerate', title: 'New transcript', duration: Infinity, action: { label: 'Regenerate', onClick } })
    await pass(100)
    await userEvent.setup({ advanceTimers: vi.advanceTimersByTime }).click(screen.getByText('Regenerate'))
    await pass(60_000)
    expect(onClick).toHaveBeenCalledOnce()
    expect(shown('New transcript')).toBe(1)
    let unnamed = ''
    // Goes around `show`, which drops the returned id that is needed below to dismiss this toast.
    act(() => void (unnamed = createToast({ title: 'Unnamed', duration: Infinity })))
    await pass(100)
    expect(shown('Unnamed')).toBe(1)
    for (const id of ['regenerate', unnamed]) act(() => dismissToast(id))
    await pass(1_000)
    expect([shown('New transcript'), shown('Unnamed')]).toEqual([0, 0])
  })
})
