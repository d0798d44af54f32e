/*
 * Keeps a WebSocket open for each page that watches a meeting and pushes small frames over it. The
 * frames carry the version of the view but none of its items, so a page has to fetch the view
 * itself. A connection is upgraded, checked and then admitted to a shared set of visitors.
 * Announcements and heartbeats go through one sending method, which checks the session and the
 * access again before each frame.
 */
import { WebSocketServer, type WebSocket } from 'ws'
import * as z from 'zod'
import { ROOM_CLOSE_CODES, ROOM_PROTOCOL_VERSION, type RoomFrame } from '#packages/live-insights/index.ts'
import { objectType } from '../lists/object-types.ts'
import type { RoomRequest } from '../realtime/room-request.ts'
import type { Secrets } from '../sign-in/secrets.ts'
import type { Records } from '../storage/records.ts'
import { unattended } from '../unattended.ts'
import type { InsightViewRecord } from './insight-records.ts'

/**
 * The heartbeat frame tells pages this interval. As each beat checks the access again, it is also
 * about the longest that a page stays connected after losing it.
 */
const HEARTBEAT_INTERVAL_MS = 15_000

/** While they are cut, the rooms drop every connection, open or new. */
export const insightRoomTroubleSchema = z.strictObject({ cut: z.boolean() })

interface Visitor {
  socket: WebSocket
  meetingId: string
  cookie: string
}

/** The rooms that tell pages when a meeting's view has changed, for as long as their cookie holds and they may see the meeting. */
export class InsightRooms {
  readonly #records: Records
  readonly #sessions: Secrets<{ userId: string }>
  readonly #webSockets = new WebSocketServer({ noServer: true })
  readonly #visitors = new Set<Visitor>()
  #isCut = false

  constructor(records: Records, sessions: Secrets<{ userId: string }>) {
    this.#records = records
    this.#sessions = sessions
  }

  get visitorCount(): number {
    return this.#visitors.size
  }

  connect({ request, socket, head, room, query }: RoomRequest): void {
    if (this.#isCut) return void socket.destroy()
    const pass = { meetingId: decodeURIComponent(room), cookie: query.get('session') ?? '' }
    this.#webSockets.handleUpgrade(request, socket, head, (webSocket) => {
      // A connection that breaks is closed too, and that is all there is to do.
      webSocket.on('error', () => {})
      const visitor = { socket: webSocket, ...pass }
      // The check comes after the upgrade, since a close code can travel only over an opened
      // WebSocket.
      const refusal = this.#refusal(visitor)
      if (refusal) webSocket.close(refusal)
      else this.#admit(visitor)
    })
  }

  announce({ meeting_id, version, updated_at }: InsightViewRecord): void {
    const change = { event_id: crypto.randomUUID(), view_version: String(version), occurred_at: updated_at }
    for (const visitor of this.#visitors) {
      if (visitor.meetingId === meeting_id) this.#send(visitor, { ...headOf(visitor), type: 'agent_view.changed', ...change })
    }
  }

  /** Makes trouble, for tests of how the app bears it. */
  misbehave({ cut }: z.infer<typeof insightRoomTroubleSchema>): void {
    this.#isCut = cut
    // Terminating a socket leads to its close event, which stops its timer and takes the visitor
    // out of the set.
    if (cut) for (const { socket } of this.#visitors) socket.terminate()
  }

  #admit(visitor: Visitor): void {
    // Read anew for each frame, so a page that missed a change can notice it at the next
    // heartbeat. The version is null until a first pass has made a view.
    const standing = () => {
      const view = this.#records.of('insight_view').get(visitor.meetingId)
      return { ...headOf(visitor), view_version: view ? String(view.version) : null }
    }
    const beat = () => this.#send(visitor, { ...standing(), type: 'heartbeat', interval_ms: HEARTBEAT_INTERVAL_MS })
    const heart = setInterval(() => unattended('keep in touch with a page', beat), HEARTBEAT_INTERVAL_MS)
    this.#visitors.add(visitor)
    visitor.socket.on('close', () => {
      clearInterval(heart)
      this.#visitors.delete(visitor)
    })
    this.#send(visitor, { ...standing(), type: 'ready' })
  }

  #send(visitor: Visitor, frame: RoomFrame): void {
    const { socket } = visitor
    const refusal = this.#refusal(visitor)
    if (!refusal) return socket.send(JSON.stringify(frame))
    // Only lost access is told in a frame of its own. An ended session gets just the close code.
    if (refusal === ROOM_CLOSE_CODES.noAccess) socket.send(JSON.stringify({ ...headOf(visitor), type: 'access_revoked' }))
    socket.close(refusal)
  }

  /**
   * The session is checked first, so a stale cookie gives sessionExpired even for an unknown
   * meeting. A meeting that is gone and one that is hidden give the same code.
   */
  #refusal({ meetingId, cookie }: Visitor): number | undefined {
    const records = this.#records
    const user = records.of('user').get(this.#sessions.read(cookie)?.userId ?? '')
    if (!user) return ROOM_CLOSE_CODES.sessionExpired
    const meeting = records.of('meeting').get(meetingId)
    return meeting && objectType('meeting').isVisible?.(meeting, user, records) ? undefined : ROOM_CLOSE_CODES.noAccess
  }
}

function headOf({ meetingId }: Visitor) {
  return { protocol_version: ROOM_PROTOCOL_VERSION, meeting_id: meetingId } as const
}
