import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { FeatureFlag } from '../feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../feature-flags/use-feature-flag.ts'
import { NOTIFICATION_PREFERENCES_QUERY_KEY } from './notification-preferences-query-key.ts'

/**
 * Has the main process keep the preferences the same on all of the user's devices, and shows what it changes by itself. Answers
 * whether the main process knows by now if it is to do so.
 */
export function usePreferencesSync(): boolean {
  const queryClient = useQueryClient()
  const isSyncEnabled = useFeatureFlag(FeatureFlag.PREFERENCES_SYNC_V_OCT2026)
  const [applied, setApplied] = useState<boolean>()

  useEffect(
    () =>
      window.desktopBridge.preferences.onNotificationPreferencesChanged((preferences) => {
        queryClient.setQueryData(NOTIFICATION_PREFERENCES_QUERY_KEY, preferences)
      }),
    [queryClient]
  )
  useEffect(() => {
    if (isSyncEnabled === undefined) return
    let isLatest = true
    window.desktopBridge.preferences
      .setSyncEnabled(isSyncEnabled)
      .then(() => isLatest && setApplied(isSyncEnabled))
      .catch((error: unknown) => console.warn('[FeatureFlag] Failed to push preferences-sync flag to main:', error))
    return () => void (isLatest = false)
  }, [isSyncEnabled])
  return applied !== undefined && applied === isSyncEnabled
}
