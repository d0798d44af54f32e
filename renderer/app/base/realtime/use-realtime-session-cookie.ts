import { useQuery } from '@tanstack/react-query'
import { realtimeSessionQuery } from './realtime-session.ts'

const REFRESH_INTERVAL_MS = 15 * 60_000
/** Without any cookie no room can be opened, so the end of an outage must not go unnoticed for long. */
const MISSING_COOKIE_INTERVAL_MS = 5000

/** The cookie for the realtime rooms, kept fresh while the component is mounted. */
export function useRealtimeSessionCookie(enabled = true) {
  const { data, isLoading, error, errorUpdatedAt, dataUpdatedAt, refetch } = useQuery({
    ...realtimeSessionQuery,
    enabled,
    refetchOnWindowFocus: false,
    refetchInterval: ({ state }) => (state.data ? REFRESH_INTERVAL_MS : MISSING_COOKIE_INTERVAL_MS)
  })
  /** Unlike `error`, it stays while the next fetch is under way. */
  const hasFailed = errorUpdatedAt > dataUpdatedAt
  return { sessionCookie: data, isLoading, error, hasFailed, refetch }
}
