import { useQuery, type QueryClient } from '@tanstack/react-query'
import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { CONNECTION_STATUS_QUERY_KEY } from '../query-keys.ts'

const CONNECTION_STATUS_POLL_INTERVAL_MS = 10_000
/** The proof of the device's key takes a moment, ends without an event, and the user waits for it. */
const VERIFICATION_POLL_INTERVAL_MS = 1_000

export function useConnectionStatus({ enabled = true } = {}) {
  return useQuery({
    queryKey: CONNECTION_STATUS_QUERY_KEY,
    queryFn: () => window.desktopBridge.imessage.getConnectionStatus(),
    enabled,
    staleTime: 0,
    refetchInterval: ({ state }) =>
      state.data && isBeingVerified(state.data) ? VERIFICATION_POLL_INTERVAL_MS : CONNECTION_STATUS_POLL_INTERVAL_MS
  })
}

function isBeingVerified({ status, deviceKeyVerifiedAt, deviceVerificationFailed }: ImessageConnectionSnapshot): boolean {
  return (status === 'unverified' || status === 'online') && !deviceKeyVerifiedAt && !deviceVerificationFailed
}

export function useConnectionId(): string | undefined {
  return useConnectionStatus().data?.connectionId ?? undefined
}

/** Shows what an action has answered. A poll that left before it would put the old state back. */
export function cacheConnectionStatus(queryClient: QueryClient, snapshot: ImessageConnectionSnapshot): void {
  detach(queryClient.cancelQueries({ queryKey: CONNECTION_STATUS_QUERY_KEY }), 'drop a poll of the connection')
  queryClient.setQueryData(CONNECTION_STATUS_QUERY_KEY, snapshot)
}
