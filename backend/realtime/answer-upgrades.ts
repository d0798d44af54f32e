import type { Server } from 'node:http'
import type { Duplex } from 'node:stream'
import type { BackendParts } from '../backend-parts.ts'
import type { RoomRequest } from './room-request.ts'

/** Takes over the sockets of one kind of room. */
type RoomService = (request: RoomRequest) => void

/** The realtime services by the name that stands in their rooms' addresses, `/parties/<name>/<room>`. */
function roomServices({ gateway, chatRooms, noteRooms, insightRooms }: BackendParts): Record<string, RoomService> {
  return {
    transcription: (room) => gateway.connect(room),
    notes: (room) => noteRooms.connect(room),
    meeting_insights: (room) => insightRooms.connect(room),
    chat: (room) => chatRooms.connect('chat', room),
    agent: (room) => chatRooms.connect('agent', room)
  }
}

/** Hands each WebSocket request to the service whose room it asks for. The answer cuts all of them off. */
export function answerUpgrades(server: Server, parts: BackendParts): () => void {
  const services = new Map(Object.entries(roomServices(parts)))
  const sockets = new Set<Duplex>()
  server.on('upgrade', (request, socket, head) => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket)).on('error', () => socket.destroy())
    try {
      // Joined as text, since an address such as "//[" can't be resolved against another.
      const { pathname, searchParams } = new URL(`http://localhost${request.url}`)
      const [, party = '', room = ''] = pathname.match(/^\/parties\/([^/]+)\/([^/]+)$/) ?? []
      const service = services.get(party)
      if (service) service({ request, socket, head, room, query: searchParams })
      else socket.end('HTTP/1.1 404 Not Found\r\n\r\n')
    } catch {
      // Whatever can't be read of one request must not end the backend, and `npm start` with it.
      socket.end('HTTP/1.1 400 Bad Request\r\n\r\n')
    }
  })
  return () => {
    for (const socket of sockets) socket.destroy()
  }
}
