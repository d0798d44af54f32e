/*
 * Checks how often the session cookie is asked for, how long the pauses are and which message the
 * caller gets at the end. Each row queues the bridge's answers, and fake timers make the pauses
 * measurable.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { answer, fakeDesktopBridge } from '../testing/fake-desktop-bridge.ts'
import { renewRealtimeSessionCookie } from './realtime-session.ts'

afterEach(() => {
  queryClient.clear()
  vi.useRealTimers()
})

const issued = answer(200, { success: true, realtimeSessionCookie: 'cookie' })
const offline = answer(0, { error: 'network_error' }, true)

// Pauses double from 1000 ms: three failures wait 1000 + 2000 = 3000, with none after the last
// attempt.
it.each([
  [[answer(503, 'Busy'), issued], 'cookie', 1000],
  [[offline, offline, offline], 'Failed to fetch session cookie: network_error', 3000],
  [[answer(401, { error: 'Not authenticated' })], 'Failed to fetch session cookie: Not authenticated', 0],
  [[answer(200, { success: true, realtimeSessionCookie: '' })], 'Failed to fetch session cookie: Failed to get session cookie', 0]
])('asks again only where that can help (%#)', async (answers, outcome, waitedMs) => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { apiFetch } = fakeDesktopBridge()
  for (const next of answers) apiFetch.mockResolvedValueOnce(next)
  const startedAt = Date.now()
  // Handling the rejection before the clock moves keeps it from going unhandled. The time is read
  // on settling, so advancing by 5000 doesn't distort it.
  const result = renewRealtimeSessionCookie()
    .catch((error: Error) => error.message)
    .then((text) => [text, Date.now() - startedAt])
  await vi.advanceTimersByTimeAsync(5000)
  expect(await result).toEqual([outcome, waitedMs])
  expect(apiFetch).toHaveBeenCalledTimes(answers.length)
})
