import { WebSocketServer, type WebSocket } from 'ws'
import * as z from 'zod'
import { objectType } from '../lists/object-types.ts'
import type { RoomRequest } from '../realtime/room-request.ts'
import type { Secrets } from '../sign-in/secrets.ts'
import type { Records } from '../storage/records.ts'
import { unattended } from '../unattended.ts'
import { joinChunks } from './join-chunks.ts'
import { NoteRoom } from './note-room.ts'
import { openViewDocument } from './view-content.ts'

const CLOSE_CODE_BAD_MESSAGE = 1007
const CLOSE_CODE_AUTH_EXPIRED = 4401
const CLOSE_CODE_ACCESS_DENIED = 4403

/** A close code, or a connection that breaks without a word. */
const trouble = z.literal([CLOSE_CODE_AUTH_EXPIRED, CLOSE_CODE_ACCESS_DENIED, 'drop'])
type Trouble = z.infer<typeof trouble>

/** `now` happens to every open connection, `always` to every new one until the next order. As long, `readOnly` rooms drop all edits. */
export const noteRoomTroubleSchema = z.strictObject({
  now: trouble.optional(),
  always: trouble.optional(),
  readOnly: z.boolean().optional()
})

/** The door of the notes rooms: it lets in whoever has a valid cookie and may see the note, and only for as long as that holds. */
export class NoteRooms {
  readonly #records: Records
  readonly #sessions: Secrets<{ userId: string }>
  readonly #onLeft: (noteId: string) => void
  readonly #webSockets = new WebSocketServer({ noServer: true })
  readonly #roomsByViewId = new Map<string, NoteRoom>()
  #lastingTrouble: Trouble | undefined
  #isReadOnly = false

  /** `onLeft` hears of each note whose last reader has gone. */
  constructor(records: Records, sessions: Secrets<{ userId: string }>, onLeft: (noteId: string) => void) {
    this.#records = records
    this.#sessions = sessions
    this.#onLeft = onLeft
  }

  connect({ request, socket, head, room, query }: RoomRequest): void {
    if (this.#lastingTrouble === 'drop') return void socket.destroy()
    const [, noteId = '', viewId = ''] = room.match(/^note-(.+)-view-(.+)$/) ?? []
    const cookie = decodeCookie(query.get('session') ?? '')
    const refusal = () => this.#refusal(cookie, noteId, viewId)
    this.#webSockets.handleUpgrade(request, socket, head, (visitor) => {
      // A connection that breaks is closed too, and that is all there is to do.
      visitor.on('error', () => {})
      const trouble = this.#lastingTrouble ?? refusal()
      if (trouble) end(visitor, trouble)
      else this.#admit(visitor, noteId, viewId, refusal)
    })
  }

  /** Makes trouble, for tests of how the app bears it. Without arguments it ends the trouble. */
  misbehave({ now, always, readOnly = false }: z.infer<typeof noteRoomTroubleSchema> = {}): void {
    this.#lastingTrouble = always
    this.#isReadOnly = readOnly
    if (now) for (const visitor of this.#webSockets.clients) end(visitor, now)
  }

  #refusal(cookie: string, noteId: string, viewId: string): Trouble | undefined {
    const records = this.#records
    const user = records.of('user').get(this.#sessions.read(cookie)?.userId ?? '')
    if (!user) return CLOSE_CODE_AUTH_EXPIRED
    const note = records.of('note').get(noteId)
    const isAllowed = note && records.of('note_view').get(viewId)?.note_id === noteId && objectType('note').isVisible?.(note, user, records)
    return isAllowed ? undefined : CLOSE_CODE_ACCESS_DENIED
  }

  #admit(visitor: WebSocket, noteId: string, viewId: string, refusal: () => Trouble | undefined): void {
    const room = this.#roomsByViewId.get(viewId) ?? new NoteRoom(openViewDocument(this.#records, viewId), () => this.#records.saved())
    this.#roomsByViewId.set(viewId, room)
    const receive = joinChunks((message) => room.receive(visitor, message, this.#isReadOnly))
    visitor.on('message', (data: Buffer, isBinary) => {
      if (visitor.readyState !== visitor.OPEN) return
      const trouble = refusal()
      if (trouble) return end(visitor, trouble)
      try {
        receive(data, isBinary)
      } catch {
        visitor.close(CLOSE_CODE_BAD_MESSAGE)
      }
    })
    visitor.on('close', () => {
      room.leave(visitor)
      if (!room.isEmpty) return
      room.close()
      this.#roomsByViewId.delete(viewId)
      unattended('take leave of a note', () => this.#onLeft(noteId))
    })
    room.join(visitor)
  }
}

function end(visitor: WebSocket, trouble: Trouble): void {
  if (trouble === 'drop') visitor.terminate()
  else visitor.close(trouble)
}

/** The app encodes the cookie once more than the address needs. */
function decodeCookie(value: string): string {
  try {
    return decodeURIComponent(value)
  } catch {
    return ''
  }
}
