/*
 * Walks one fake client through sign-in, a repeated sign-in, sign-out and timed refreshes,
 * counting flag requests along the way. The steps build on each other, since the identity and the
 * call counts carry over.
 */
import type { PostHog } from 'posthog-js'
import { afterEach, expect, it, vi } from 'vitest'
import { setAnalyticsClient } from '#packages/openapi-client/index.ts'
import { ann } from '../testing/fake-desktop-bridge.ts'
import { identifyAnalyticsUser, resetPostHog, startPostHogFeatureFlagRefresh } from './analytics.ts'

afterEach(() => void vi.useRealTimers())

it('counts events for whoever is signed in, asks for their feature flags, and keeps these fresh while that is wanted', async () => {
  vi.useFakeTimers()
  let identity = 'nobody'
  const client = {
    get_distinct_id: () => identity,
    getGroups: () => ({ organization: identity === 'nobody' ? undefined : 'acme' }),
    register: vi.fn(),
    identify: vi.fn((id: string) => (identity = id)),
    group: vi.fn(),
    setPersonPropertiesForFlags: vi.fn(),
    reset: vi.fn(() => (identity = 'nobody')),
    reloadFeatureFlags: vi.fn(),
    featureFlags: { reloadFeatureFlagsAsync: vi.fn(() => new Promise(() => {})) }
  }
  const flagRequests = client.featureFlags.reloadFeatureFlagsAsync

  // The client comes later than the user.
  identifyAnalyticsUser(ann)
  setAnalyticsClient(client as unknown as PostHog)
  // Setting the client has run the identification queued above, which made one request.
  expect([identity, flagRequests.mock.calls.length]).toEqual(['ann', 1])
  identifyAnalyticsUser(ann)
  // User and organization already match, so isKnown holds and the count stays at 1.
  expect(flagRequests).toHaveBeenCalledTimes(1)
  resetPostHog()
  expect([identity, flagRequests.mock.calls.length]).toEqual(['nobody', 2])

  const stop = startPostHogFeatureFlagRefresh()
  await vi.advanceTimersByTimeAsync(60_000)
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  // Ticks at 30 and 60 seconds give two; the minute after stop adds none.
  expect(client.reloadFeatureFlags).toHaveBeenCalledTimes(2)
})
