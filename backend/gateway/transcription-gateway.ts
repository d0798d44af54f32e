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
/** The close code of a connection that ended without a word. */
const CONNECTION_BROKE = 1006
/** No recording takes longer, with all its interruptions. */
const LONGEST_RECORDING_MS = 4 * 60 * 60_000

/** Listens to the recordings and writes down what is said in them. */
export class TranscriptionGateway {
  /** What the newest stream asked for. The recogniser heeds little of it, so tests look here. */
  lastStart: StartFrame | undefined
  readonly #sessions: Secrets<{ userId: string }>
  readonly #recognisers = { careful: new Recogniser('careful'), quick: new Recogniser('quick') }
  // Somewhat larger frames are still read, so that they get a proper answer.
  readonly #webSockets = new WebSocketServer({ noServer: true, maxPayload: 2 * MAX_AUDIO_FRAME_BYTES })
  /** Each with the id of its user. */
  readonly #connections = new Map<Connection, string>()
  /** When people's last connections broke, by their ids. */
  readonly #breaks = new Map<string, number>()
  /** By the id of their recording. */
  readonly #outboxes = new Map<string, Outbox>()
  readonly #closing = new AbortController()
  #rest: NodeJS.Timeout | undefined
  #nextTroubles: Trouble[] = []
  #sessionsToRefuse = 0

  /** Each session admits one stream. */
  constructor(sessions: Secrets<{ userId: string }>) {
    this.#sessions = sessions
  }

  /** Opens a stream. */
  connect({ request, socket, head, room, query }: RoomRequest): void {
    this.#webSockets.handleUpgrade(request, socket, head, (webSocket) => {
      // A connection that breaks is closed too, and that is all there is to do.
      webSocket.on('error', () => {})
      const session = query.get('session') ?? ''
      if (this.#sessions.hasExpired(session)) return webSocket.close(CLOSE_CODE_SESSION_EXPIRED)
      const admitted = this.#sessions.take(session)
      if (!admitted) return webSocket.close(CLOSE_CODE_SESSION_INVALID)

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
      this.#connections.set(connection, admitted.userId)
      webSocket.on('message', (data: Buffer, isBinary) => {
        unattended('listen to a recording', () => (isBinary ? stream.takeAudio(data) : stream.takeText(data.toString())))
      })
      webSocket.on('close', (code) => {
        if (code === CONNECTION_BROKE) this.#breaks.set(admitted.userId, Date.now())
        else this.#breaks.delete(admitted.userId)
        unattended('write down the end of a recording', () => stream.end())
        this.#connections.delete(connection)
        if (this.#connections.size === 0)
          this.#rest = setTimeout(() => unattended('end its recognisers', () => this.#clearUp()), RETURN_LIMIT_MS).unref()
      })
      const trouble = this.#nextTroubles.shift()
      if (trouble) connection.undergo(trouble)
    })
  }

  /** Whether a device of this person has a stream open, be it silent, or has lost its connection and can go on when that is back. */
  mayGoOn(userId: string): boolean {
    const brokeAt = this.#breaks.get(userId) ?? -Infinity
    return [...this.#connections.values()].includes(userId) || Date.now() < brokeAt + LONGEST_RECORDING_MS
  }

  /** Makes trouble, for tests of how the app bears it. */
  misbehave({ now, next = [], refuseSessions = 0 }: Misbehaviour): void {
    if (now) for (const connection of this.#connections.keys()) connection.undergo(now)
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
