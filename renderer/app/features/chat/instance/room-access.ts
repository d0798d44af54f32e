import { createDomChatTransportHost } from '#packages/chat-core/index.ts'
import { queryClient } from '#packages/openapi-client/index.ts'
import { realtimeHost } from '../../../base/realtime/build-party-kit-base-url.ts'
import { realtimeSessionQuery, renewRealtimeSessionCookie } from '../../../base/realtime/realtime-session.ts'
import { isRecord } from '../../../base/storage/json.ts'
import { withTimeout } from '../../../base/time/with-timeout.ts'

const CHAT_HYDRATION_TIMEOUT_MS = 15_000
const COOKIE_TIMEOUT_MS = 10_000
/** A stored conversation needs no room, so it does not wait long for one. */
const ROOM_STATUS_TIMEOUT_MS = 3000

export type RoomStatus = 'streaming' | 'not_streaming' | 'unknown'

/** How both kinds of chat reach their rooms. */
export function roomAccess() {
  return { getHost: realtimeHost, getAuthToken, host: createDomChatTransportHost() }
}

export function getAuthToken(): string {
  return queryClient.getQueryData(realtimeSessionQuery.queryKey) ?? ''
}

export function refreshAuthToken(): Promise<string> {
  return withTimeout(renewRealtimeSessionCookie(), COOKIE_TIMEOUT_MS)
}

/** Whether an answer is running. It is asked before the history is read, or an answer that ends between the two would stay half. */
export function askRoom(getStatus: () => Promise<RoomStatus>): Promise<RoomStatus> {
  const asking = queryClient
    .ensureQueryData(realtimeSessionQuery)
    .then(getStatus)
    .catch((error: unknown) => {
      // The cookie can have run out while the computer slept.
      if (isRecord(error) && error.status === 401) return renewRealtimeSessionCookie().then(getStatus)
      throw error
    })
  return withTimeout(asking, ROOM_STATUS_TIMEOUT_MS).catch(() => 'unknown')
}

export function withChatHydrationTimeout<Result>(request: Promise<Result>): Promise<Result> {
  return withTimeout(request, CHAT_HYDRATION_TIMEOUT_MS)
}
