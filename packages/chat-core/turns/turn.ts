import { isObject, WSMessageType, type ChatChunk, type ChatRoomFrame, type UIMessage } from '../model/index.ts'
import { isChunk } from './chunk-kinds.ts'
import { ReplyChunks } from './reply-chunks.ts'
import { StreamDiagnostics, type DiagnosticsOwner, type Provenance, type StreamCloseReason } from './stream-diagnostics.ts'

/**
 *   send ──▶ preparing ──▶ waiting ──▶ streaming ◀──▶ awaiting-replay
 *                            ▲  └─────────┴──────┬───────────┘
 *   resume, adopt ───────────┤                stopping
 *   send mid-turn ──▶ queued ┘
 *
 * queued           the request is out, but another turn is still being answered
 * preparing        the chat is created and the room dialled; the room knows nothing yet
 * waiting          the request is out, or the stream joined; no chunk has come
 * streaming        chunks come, and go to the engine
 * awaiting-replay  a resync has dialled anew; the room is to send the stream from its start
 * stopping         the user's stop is out; the room is to end the stream
 *
 * A turn can end in every stage: completed, failed, or let go by the engine.
 */
type TurnStage = 'queued' | 'preparing' | 'waiting' | 'streaming' | 'awaiting-replay' | 'stopping'

export interface TurnSettings {
  provenance: Provenance
  /** The only stream that the turn takes. Without it, whichever the room sends. */
  expectedStreamRequestId?: string
  /** The reply that the turn carries on. */
  continued?: UIMessage
}

interface TurnOwner extends DiagnosticsOwner {
  /** The engine no longer reads the stream. */
  onCancel(): void
}

/** One request and its reply, as the stream of chunks that the engine reads. */
export class Turn {
  readonly stream: ReadableStream<ChatChunk>
  readonly provenance: Provenance
  /** From the turn's beginning on. */
  diagnostics!: StreamDiagnostics
  readonly expectedStreamRequestId: string | undefined
  readonly isContinuation: boolean
  isOpen = true
  /** The last frame that the engine got. Unlike the cursor it outlasts a resync, whose replay must not reach the engine twice. */
  given: { streamId: string; seq: number } | undefined
  #stage: TurnStage = 'queued'
  #writer!: ReadableStreamDefaultController<ChatChunk>
  readonly #owner: TurnOwner
  readonly #chunks: ReplyChunks
  readonly #cleanUps: (() => void)[] = []

  constructor({ provenance, expectedStreamRequestId, continued }: TurnSettings, owner: TurnOwner) {
    this.#owner = owner
    this.provenance = provenance
    this.expectedStreamRequestId = expectedStreamRequestId
    this.isContinuation = continued !== undefined
    this.#chunks = new ReplyChunks(continued)
    this.stream = new ReadableStream({
      start: (writer) => void (this.#writer = writer),
      cancel: () => {
        this.isOpen = false
        owner.onCancel()
      }
    })
  }

  get stage(): TurnStage {
    return this.#stage
  }

  begin(): void {
    this.#stage = this.provenance === 'sent' ? 'preparing' : 'waiting'
    this.diagnostics = new StreamDiagnostics(this.provenance, this.#owner)
  }

  /** Nothing leads out of "stopping" but the end. */
  enter(stage: Exclude<TurnStage, 'queued' | 'preparing'>): void {
    if (stage === 'waiting') this.diagnostics.streamStartTime = Date.now()
    if (this.#stage !== 'stopping') this.#stage = stage
  }

  /** Takes note of a delta, and answers false for one that the engine got before a resync. */
  admit({ stream_id: streamId, seq, data }: ChatRoomFrame): boolean {
    this.enter('streaming')
    this.diagnostics.noteChunk(data)
    if (streamId === undefined || seq === undefined) return true
    if (this.given?.streamId === streamId && seq <= this.given.seq) return false
    this.given = { streamId, seq }
    return true
  }

  /** Gives the engine the data of a frame, if it is a chunk. */
  write(data: unknown, frameType: ChatRoomFrame['type'] = WSMessageType.ASSISTANT_DELTA): void {
    if (!isChunk(data)) {
      this.#owner.log.warn(`Dropped ${frameType.toUpperCase()} with malformed chunk data`, {
        ...this.#owner.describe(),
        chunkCount: this.diagnostics.chunkCount,
        dataType: data === null ? 'null' : typeof data,
        ...(isObject(data) && { dataTypeField: typeof data.type, dataKeys: Object.keys(data) })
      })
    } else if (this.isOpen) for (const adapted of this.#chunks.adapt(data)) this.#writer.enqueue(adapted)
  }

  /** Calls back once, at the first abort of any of the signals, also one that has happened already. */
  setupAbortHandlers(signals: (AbortSignal | null | undefined)[], onAbort: (reason: unknown) => void): void {
    const any = AbortSignal.any(signals.filter((signal) => signal instanceof AbortSignal))
    if (any.aborted) return onAbort(any.reason)
    const listener = () => onAbort(any.reason)
    any.addEventListener('abort', listener, { once: true })
    this.atEnd(() => any.removeEventListener('abort', listener))
  }

  /** For a timer or a listener that lives as long as the turn. */
  atEnd(cleanUp: () => void): void {
    this.#cleanUps.push(cleanUp)
  }

  /** Ends timers and listeners; the stream is left as it is. */
  release(reason: StreamCloseReason): void {
    this.diagnostics.end(this.#stage === 'stopping' ? 'stop' : reason)
    for (const cleanUp of this.#cleanUps.splice(0)) cleanUp()
  }

  /** Ends the stream, with a failure if there is one, and answers whether it was still open. */
  close(failure?: unknown): boolean {
    if (!this.isOpen) return false
    this.isOpen = false
    if (failure === undefined) this.#writer.close()
    else this.#writer.error(failure)
    return true
  }
}
