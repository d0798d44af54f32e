/*
 * Reads the theme and app icon through the desktop bridge, applies the theme, and saves changes to
 * either. The query cache is the one place both live: a change is written there first, then
 * replaced by the saved answer or undone on failure. The effect watches the cached theme, so all
 * of these steps reach the screen the same way.
 */
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { reportEvent } from '#packages/openapi-client/index.ts'
import { applyThemePreference } from '#packages/ui/index.ts'
import type { AppearancePreferences, AppIcon, Theme } from '#shared/preferences/appearance-preferences.ts'

const APPEARANCE_QUERY_KEY = ['appearance-preferences']
const DEFAULTS: AppearancePreferences = { theme: 'system', appIcon: 'midnight' }

/** How the app looks. A change shows at once and goes back if it can't be saved. */
export function useAppearancePreferences() {
  const queryClient = useQueryClient()
  const { data: preferences, isLoading } = useQuery({
    queryKey: APPEARANCE_QUERY_KEY,
    queryFn: () => window.desktopBridge.preferences.getAppearancePreferences(),
    staleTime: Infinity
  })
  const theme = preferences?.theme
  useEffect(() => {
    if (theme) applyThemePreference(theme)
  }, [theme])

  // Later spreads win: the change over what is cached, and that over the defaults. With an empty
  // cache, a patch holding only a theme still gives a complete object, with the icon 'midnight'.
  const patch = (change: Partial<AppearancePreferences>) =>
    queryClient.setQueryData<AppearancePreferences>(APPEARANCE_QUERY_KEY, (known) => ({ ...DEFAULTS, ...known, ...change }))

  const { mutate } = useMutation({
    mutationFn: (change: Partial<AppearancePreferences>) => window.desktopBridge.preferences.setAppearancePreferences(change),
    async onMutate(change) {
      // A late answer would put back what the user has just changed.
      await queryClient.cancelQueries({ queryKey: APPEARANCE_QUERY_KEY })
      // Has to be read before patch runs, or the rollback in onError would restore the new value.
      // It is returned because React Query hands it to onError as the last argument used there.
      const known = { ...DEFAULTS, ...queryClient.getQueryData<AppearancePreferences>(APPEARANCE_QUERY_KEY) }
      patch(change)
      return known
    },
    onSuccess(saved, change) {
      queryClient.setQueryData(APPEARANCE_QUERY_KEY, saved)
      // Theme changes are not reported. The event names the icon from the saved answer, not the
      // one asked for.
      if (change.appIcon) reportEvent('app_icon', 'selected', { app_icon: saved.appIcon })
    },
    // Each setter sends a single field, so testing for theme is enough to tell which one to
    // restore. If a theme change fails after an icon change was saved, the icon keeps its new
    // value. The query is then invalidated so that the bridge has the last word.
    onError(_error, change, known) {
      // Only what this change was about: another one may have succeeded meanwhile.
      if (known) patch(change.theme ? { theme: known.theme } : { appIcon: known.appIcon })
      void queryClient.invalidateQueries({ queryKey: APPEARANCE_QUERY_KEY })
    }
  })

  return {
    preferences,
    isLoading,
    setTheme: (next: Theme) => mutate({ theme: next }),
    setAppIcon: (appIcon: AppIcon) => mutate({ appIcon })
  }
}
