import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { useSpeakerIdentificationStatus } from './use-speaker-identification-status.ts'

const settled = { accessibility: 'granted', bridgeAvailable: true, extensionConnected: true, extensionSuggestion: null }

vi.useFakeTimers()
afterEach(cleanup)

it.each([
  [{ accessibility: 'not-granted' }, {}, [1, 2, 3]],
  [{ extensionConnected: false }, {}, [1, 2, 3]],
  [{ extensionConnected: false, bridgeAvailable: false, accessibility: 'unsupported' }, {}, [1, 1, 1]],
  [{}, {}, [1, 1, 1]],
  [{ accessibility: 'not-granted' }, { poll: false }, [1, 1, 1]],
  [{ accessibility: 'not-granted' }, { enabled: false }, [0, 0, 0]],
  [undefined, {}, [1, 1, 1]]
])('asks again every two seconds only while something is pending (%j, %j)', async (status, options, expected) => {
  const read = vi.fn(async () => (status ? { ...settled, ...status } : Promise.reject(new Error('failed'))))
  vi.stubGlobal('desktopBridge', {
    settings: { getSpeakerIdentificationStatus: read, onSpeakerIdentificationStatusChanged: () => () => {} }
  })
  const client = new QueryClient({ defaultOptions: { queries: { retry: false } } })
  renderHook(() => useSpeakerIdentificationStatus(options), {
    wrapper: ({ children }) => <QueryClientProvider client={client}>{children}</QueryClientProvider>
  })
  const readsAfter = async (ms: number) => (await act(() => vi.advanceTimersByTimeAsync(ms)), read.mock.calls.length)

  const reads = [await readsAfter(1990), await readsAfter(20)]
  read.mockResolvedValue(settled)
  expect([...reads, await readsAfter(60_000)]).toEqual(expected)
})
