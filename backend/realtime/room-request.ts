import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'

/** A request for a WebSocket to one room. */
export interface RoomRequest {
  request: IncomingMessage
  socket: Duplex
  head: Buffer
  /** The last part of the path, which names the room. */
  room: string
  query: URLSearchParams
}
