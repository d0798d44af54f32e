import { useQuery } from '@tanstack/react-query'

const POLL_MS = 2000

/** What the system lets the app do. With polling, what the user changes in the system's settings shows by itself. */
export function usePermissionsStatus({ enabled = true, pollingEnabled = false } = {}) {
  return useQuery({
    queryKey: ['desktop', 'permissions-status'],
    queryFn: () => window.desktopBridge.settings.getPermissionsStatus(),
    enabled,
    staleTime: 0,
    // Nobody tells when a microphone is plugged in.
    refetchInterval: ({ state }) => (pollingEnabled || state.data?.microphone === 'unavailable') && POLL_MS
  })
}
