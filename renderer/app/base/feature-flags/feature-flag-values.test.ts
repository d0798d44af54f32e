/*
 * Runs the flag store and its hooks against a fake PostHog client whose answers are released by
 * hand, so that late, failed and repeated loads can be put in any order. Requests are numbered
 * from 0 in the order in which they were made. The second test loads the module afresh to play a
 * page reload, with session storage as the only link between the two copies.
 */
import { act, renderHook } from '@testing-library/react'
import type { PostHog } from 'posthog-js'
import { beforeEach, expect, it, vi } from 'vitest'
import { followFeatureFlags, requestFeatureFlags } from './feature-flag-values.ts'
import { FeatureFlag } from './feature-flag.ts'
import { useFeatureFlag, useFeatureFlagPayload } from './use-feature-flag.ts'

/** A client whose service answers when the test says so, with the flags of whoever asked. */
function fakeClient() {
  let flags: Record<string, { enabled: boolean; payload?: string }> = {}
  let tellListener = (_context?: { errorsLoading?: boolean }) => {}
  const requests: ((answer: { status: string }) => void)[] = []
  const client = {
    onFeatureFlags: (listener: (flags: string[], variants: object, context?: object) => void) => {
      tellListener = (context) => listener([], {}, context)
    },
    featureFlags: { reloadFeatureFlagsAsync: () => new Promise((resolve) => requests.push(resolve)) },
    // A flag that was not delivered gives undefined here, which the store turns into false.
    getFeatureFlagResult: (key: string) => flags[key]
  }
  return {
    client: client as unknown as PostHog,
    deliver: (next: typeof flags) => {
      flags = next
      tellListener()
    },
    // Runs inside act so that the store's continuation and the hooks' new render are done before
    // the next expectation.
    answer: (index: number, status = 'loaded') => act(async () => requests[index]!({ status })),
    requests
  }
}

const ON = { [FeatureFlag.LIVE_MEETING_WORKSPACE]: { enabled: true, payload: '{"a":1}' } }

beforeEach(() => void vi.useFakeTimers())

it('gives no value until the flags of the present user have come', async () => {
  const { client, deliver, answer, requests } = fakeClient()
  const flag = renderHook(() => useFeatureFlag(FeatureFlag.LIVE_MEETING_WORKSPACE))
  const payload = renderHook(() => useFeatureFlagPayload(FeatureFlag.LIVE_MEETING_WORKSPACE))
  followFeatureFlags(client)
  requestFeatureFlags(client)

  // Ignored, since a load is still under way.
  act(() => deliver(ON))
  // Request 0 was overtaken by request 1, so its answer changes nothing.
  await answer(0)
  expect(flag.result.current).toBeUndefined()
  await answer(1)
  expect([flag.result.current, payload.result.current]).toEqual([true, '{"a":1}'])

  act(() => deliver({}))
  expect(flag.result.current).toBe(false)

  act(() => requestFeatureFlags(client))
  expect(flag.result.current).toBeUndefined()
  // A failure leaves an empty map, in which the flag is still undefined, and sets a retry for 30
  // seconds later: request 3, the fourth.
  await answer(2, 'error')
  expect(flag.result.current).toBeUndefined()
  await act(() => vi.advanceTimersByTimeAsync(30_000))
  expect(requests).toHaveLength(4)
  await answer(3)
  expect(flag.result.current).toBe(false)
})

it('keeps the flags over a reload without a connection, but not for another user', async () => {
  const { client, deliver, answer } = fakeClient()
  followFeatureFlags(client)
  deliver(ON)
  await answer(0)

  vi.resetModules()
  const reloaded = await import('./feature-flag-values.ts')
  const isOn = () => reloaded.getFeatureFlagValues()?.get(FeatureFlag.LIVE_MEETING_WORKSPACE)?.isEnabled
  const offline = fakeClient()
  reloaded.followFeatureFlags(offline.client)
  await offline.answer(0, 'error')
  await vi.advanceTimersByTimeAsync(30_000)
  // The failed load keeps the restored values, and the retry makes two requests.
  expect([isOn(), offline.requests.length]).toEqual([true, 2])
  reloaded.requestFeatureFlags(offline.client)
  expect(isOn()).toBeUndefined()
})
