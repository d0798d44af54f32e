import { useQuery } from '@tanstack/react-query'
import { missingAnswerInterval } from '../network/missing-answer-interval.ts'
import { realtimeSessionQuery } from './realtime-session.ts'

const REFRESH_INTERVAL_MS = 15 * 60_000

/** The cookie for the realtime rooms, kept fresh while the component is mounted. */
export function useRealtimeSessionCookie(enabled = true) {
  const { data, isLoading, error, errorUpdatedAt, dataUpdatedAt, refetch } = useQuery({
    ...realtimeSessionQuery,
    enabled,
    refetchOnWindowFocus: false,
    refetchOnReconnect: true,
    refetchInterval: ({ state }) => (state.data ? REFRESH_INTERVAL_MS : missingAnswerInterval(state))
  })
  /** Unlike `error`, it stays while the next fetch is under way. */
  const hasFailed = errorUpdatedAt > dataUpdatedAt
  return { sessionCookie: data, isLoading, error, hasFailed, refetch }
}
