/*
 * Builds the backend that the syncs talk to: a transport for requests to the API, and a connector
 * for realtime rooms over WebSocket. The connector may be null, while the transport is there in
 * either case.
 */
import {
  createAgentViewTransport,
  createRoomConnector,
  type LiveInsightAgentBackend,
  type RoomConnector
} from '#packages/live-insights/index.ts'
import { API_BASE_URL, createDesktopFetch, queryClient } from '#packages/openapi-client/index.ts'
import { buildPartyKitBaseUrl } from '../../../base/realtime/build-party-kit-base-url.ts'
import { realtimeSessionQuery, renewRealtimeSessionCookie } from '../../../base/realtime/realtime-session.ts'

export function createRealAgentBackend(): LiveInsightAgentBackend {
  return {
    sourceId: `backend:${API_BASE_URL}`,
    transport: createAgentViewTransport({ baseUrl: API_BASE_URL, fetch: createDesktopFetch() }),
    connectRoom: createRealtimeRoomConnector()
  }
}

/** Null in a build without a realtime host. */
function createRealtimeRoomConnector(): RoomConnector | null {
  // A throw while the base URL or the connector is built ends in null. What the callbacks throw
  // after this function has returned doesn't reach this catch.
  try {
    return createRoomConnector({
      baseUrl: buildPartyKitBaseUrl(),
      // A fresh session is requested from the renewal; otherwise the query client may answer from
      // its cache.
      getSession: ({ fresh }) => (fresh ? renewRealtimeSessionCookie() : queryClient.fetchQuery(realtimeSessionQuery)),
      openSocket(url, { message, close }) {
        const socket = new WebSocket(url)
        socket.addEventListener('message', ({ data }) => message(data))
        socket.addEventListener('close', ({ code }) => close(code))
        return socket
      }
    })
  } catch {
    return null
  }
}
