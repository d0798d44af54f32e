/*
 * Checks the rhythm of the asking on a fake clock, by counting calls of the refetch and reading
 * the draft's error.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { useWaitForNote } from './use-wait-for-note.ts'

afterEach(() => vi.useRealTimers())

it('says after a minute that the note is missing, and goes on asking: seldom, and at once when the network is back', () => {
  vi.useFakeTimers()
  const draft = new LocalNoteDraft({ orgId: 'acme', ownerId: 'ann', draftId: 'd' })
  const refetch = vi.fn(async () => {})
  const { rerender } = renderHook((isWaiting) => useWaitForNote(draft, isWaiting, refetch), { initialProps: true })
  vi.advanceTimersByTime(59_000)
  expect(draft.getSnapshot().error).toBeNull()
  vi.advanceTimersByTime(1_000)
  expect(draft.getSnapshot().error).toBe('The meeting was created, but its note is not ready to sync yet.')

  vi.advanceTimersByTime(122_000)
  // Sixty polls in the first minute, then six in 122 seconds, which agrees with pauses of 2, 4, 8,
  // 16, 32 and 60 seconds.
  expect(refetch).toHaveBeenCalledTimes(66)
  window.dispatchEvent(new Event('online'))
  expect(refetch).toHaveBeenCalledTimes(67)
  // Ending the wait must drop the pending timer.
  rerender(false)
  vi.advanceTimersByTime(120_000)
  expect(refetch).toHaveBeenCalledTimes(67)
})
