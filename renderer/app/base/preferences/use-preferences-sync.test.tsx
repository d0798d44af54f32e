/*
 * Follows the sync of preferences in both directions: the feature flag goes out to the bridge, and
 * preferences announced by the bridge go into the query cache. The fake bridge hands its listener
 * to the test, which then plays the main process.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { setFeatureFlagValues } from '../feature-flags/feature-flag-values.ts'
import { FeatureFlag } from '../feature-flags/feature-flag.ts'
import { NOTIFICATION_PREFERENCES_QUERY_KEY } from './notification-preferences-query-key.ts'
import { usePreferencesSync } from './use-preferences-sync.ts'

afterEach(cleanup)

it('switches the sync on once its flag is known, and shows what it brings', () => {
  const setSyncEnabled = vi.fn(async () => ({ success: true }))
  let announce = (_preferences: object) => {}
  // Keeps the hook's listener for the test and returns an empty function, which the effect uses as
  // its cleanup.
  const onNotificationPreferencesChanged = (callback: typeof announce) => ((announce = callback), () => {})
  vi.stubGlobal('desktopBridge', { preferences: { setSyncEnabled, onNotificationPreferencesChanged } })
  const queryClient = new QueryClient()
  const wrapper = ({ children }: { children: ReactNode }) => <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>

  renderHook(usePreferencesSync, { wrapper })
  // An unknown flag is not the same as one that is off: nothing may be sent for it, not even
  // `false`.
  expect(setSyncEnabled).not.toHaveBeenCalled()
  act(() => setFeatureFlagValues(new Map([[FeatureFlag.PREFERENCES_SYNC_V_OCT2026, { isEnabled: true, payload: undefined }]])))
  expect(setSyncEnabled.mock.calls).toEqual([[true]])

  announce({ meetingDetection: false })
  expect(queryClient.getQueryData(NOTIFICATION_PREFERENCES_QUERY_KEY)).toEqual({ meetingDetection: false })
})
