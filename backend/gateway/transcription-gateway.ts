import { WebSocketServer } from 'ws'
import { CLOSE_CODE_SESSION_EXPIRED, CLOSE_CODE_SESSION_INVALID, type StartFrame } from '#packages/transcription-protocol/index.ts'
import type { RoomRequest } from '../realtime/room-request.ts'
import type { Secrets } from '../sign-in/secrets.ts'
import { unattended } from '../unattended.ts'
import { Connection } from './connection.ts'
import type { Misbehaviour, Trouble } from './misbehaviour.ts'
import { Outbox } from './outbox.ts'
import { Recogniser } from './recogniser.ts'
import { MAX_AUDIO_FRAME_BYTES, TranscriptionStream } from './transcription-stream.ts'

/** A client whose connection broke comes back within this time. */
const RETURN_LIMIT_MS = 20_000

/** Listens to the recordings and writes down what is said in them. */
export class TranscriptionGateway {
  /** What the newest stream asked for. The recogniser heeds little of it, so tests look here. */
  lastStart: StartFrame | undefined
  readonly #sessions: Secrets<unknown>
  readonly #recognisers = { careful: new Recogniser('careful'), quick: new Recogniser('quick') }
  // Somewhat larger frames are still read, so that they get a proper answer.
  readonly #webSockets = new WebSocketServer({ noServer: true, maxPayload: 2 * MAX_AUDIO_FRAME_BYTES })
  readonly #connections = new Set<Connection>()
  /** By the id of their recording. */
  readonly #outboxes = new Map<string, Outbox>()
  readonly #closing = new AbortController()
  #rest: NodeJS.Timeout | undefined
  #nextTroubles: Trouble[] = []
  #sessionsToRefuse = 0

  /** Each session admits one stream. */
  constructor(sessions: Secrets<unknown>) {
    this.#sessions = sessions
  }

  /** Opens a stream. */
  connect({ request, socket, head, room, query }: RoomRequest): void {
    this.#webSockets.handleUpgrade(request, socket, head, (webSocket) => {
      // A connection that breaks is closed too, and that is all there is to do.
      webSocket.on('error', () => {})
      const session = query.get('session') ?? ''
      if (this.#sessions.hasExpired(session)) return webSocket.close(CLOSE_CODE_SESSION_EXPIRED)
      if (!this.#sessions.take(session)) return webSocket.close(CLOSE_CODE_SESSION_INVALID)

      const connection = new Connection(webSocket, socket)
      const stream = new TranscriptionStream({
        room,
        connection,
        recognisers: this.#recognisers,
        outboxOf: (recordingId) => this.#outboxOf(recordingId),
        onStart: (start) => (this.lastStart = start),
        closing: this.#closing.signal
      })
      clearTimeout(this.#rest)
      this.#connections.add(connection)
      webSocket.on('message', (data: Buffer, isBinary) => {
        unattended('listen to a recording', () => (isBinary ? stream.takeAudio(data) : stream.takeText(data.toString())))
      })
      webSocket.on('close', () => {
        unattended('write down the end of a recording', () => stream.end())
        this.#connections.delete(connection)
        if (this.#connections.size === 0)
          this.#rest = setTimeout(() => unattended('end its recognisers', () => this.#clearUp()), RETURN_LIMIT_MS).unref()
      })
      const trouble = this.#nextTroubles.shift()
      if (trouble) connection.undergo(trouble)
    })
  }

  /** Makes trouble, for tests of how the app bears it. */
  misbehave({ now, next = [], refuseSessions = 0 }: Misbehaviour): void {
    if (now) for (const connection of this.#connections) connection.undergo(now)
    this.#nextTroubles.push(...next)
    this.#sessionsToRefuse += refuseSessions
  }

  /** Whether this request for a session is one of those that a test wants refused. */
  refusesSession(): boolean {
    return this.#sessionsToRefuse > 0 && this.#sessionsToRefuse-- > 0
  }

  async close(): Promise<void> {
    this.#closing.abort()
    clearTimeout(this.#rest)
    await this.#clearUp()
  }

  #outboxOf(recordingId: string): Outbox {
    const outbox = this.#outboxes.get(recordingId) ?? new Outbox()
    this.#outboxes.set(recordingId, outbox)
    return outbox
  }

  /** Leaves nothing running while nobody records. */
  async #clearUp(): Promise<void> {
    this.#outboxes.clear()
    await Promise.all([this.#recognisers.careful.close(), this.#recognisers.quick.close()])
  }
}
