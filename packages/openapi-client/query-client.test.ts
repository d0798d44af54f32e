// @vitest-environment happy-dom
import { QueryObserver } from '@tanstack/react-query'
import { expect, it, vi } from 'vitest'
import { queryClient } from './query-client.ts'

it('loads stale answers anew when the user comes back to the window', async () => {
  const queryFn = vi.fn(async () => 1)
  // Only a mounted client listens for focus.
  queryClient.mount()
  const stop = new QueryObserver(queryClient, { queryKey: ['a'], queryFn, staleTime: 0 }).subscribe(() => {})
  // The first load has to end before the focus comes. A refetch during it would join the running
  // one, and the count would stay at 1.
  await vi.waitFor(() => expect(queryClient.isFetching()).toBe(0))
  window.dispatchEvent(new Event('focus'))
  await vi.waitFor(() => expect(queryFn).toHaveBeenCalledTimes(2))
  stop()
  queryClient.unmount()
})
