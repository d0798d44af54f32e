/*
 * Runs the notification preferences hook against a fake bridge that refuses one kind of change and
 * holds back its answer to the other. Two changes sent in the same tick thus overlap, which shows
 * what each does to the cached preferences and to its caller.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { useNotificationPreferences } from './use-notification-preferences.ts'

afterEach(cleanup)

it('shows a change once it is accepted, and tells its caller of a refusal even after another change', async () => {
  let saved = { meetingDetection: false, meetingVideoRecording: true }
  let answerFirst = () => {}
  // A refusal leaves `saved` untouched. An accepted change waits until the test calls
  // `answerFirst`, which does nothing before this mock has replaced it.
  const setNotificationPreferences = vi.fn(async (change: object) => {
    if ('meetingVideoRecording' in change) throw new Error('refused')
    await new Promise<void>((resolve) => (answerFirst = resolve))
    return (saved = { ...saved, ...change })
  })
  vi.stubGlobal('desktopBridge', { preferences: { getNotificationPreferences: async () => saved, setNotificationPreferences } })

  const queryClient = new QueryClient()
  const wrapper = ({ children }: { children: ReactNode }) => <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
  const { result } = renderHook(useNotificationPreferences, { wrapper })
  await waitFor(() => expect(result.current.preferences).toEqual(saved))

  const onError = vi.fn()
  act(() => {
    result.current.setMeetingVideoRecording(false, { onError })
    result.current.setMeetingDetection(true)
  })
  await waitFor(() => expect(onError).toHaveBeenCalledOnce())
  // The change is under way but not accepted, so the old value has to stand.
  expect(result.current.preferences?.meetingDetection).toBe(false)
  answerFirst()
  await waitFor(() => expect(result.current.preferences).toEqual({ meetingDetection: true, meetingVideoRecording: true }))
  expect(setNotificationPreferences.mock.calls).toEqual([[{ meetingVideoRecording: false }], [{ meetingDetection: true }]])
})
