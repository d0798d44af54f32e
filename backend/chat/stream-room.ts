import { REQUEST_COMPLETED_RESYNC_REASON, type ChatChunk, type ChatRoomFrame } from '#packages/chat-core/model/index.ts'
import type { Visitor } from './visitor.ts'

/** A reply that is waiting for its turn, or running. */
interface Run {
  streamId: string
  chunks: (stopped: AbortSignal) => AsyncIterable<ChatChunk>
  stop: AbortController
}

/** Sends replies, one after the other, to everybody in the room: numbered, and kept for whoever has missed a part. */
export class StreamRoom {
  readonly #visitors = new Set<Visitor>()
  /** The first is running. */
  readonly #runs: Run[] = []
  /** The frames of the running or the last stream, each at its number. */
  #frames: ChatRoomFrame[] = []
  readonly #isMultiTurn: boolean

  /** In a multi-turn room all replies share one stream id, and the question comes by another way than the page that wants the answer. */
  constructor({ isMultiTurn }: { isMultiTurn: boolean }) {
    this.#isMultiTurn = isMultiTurn
  }

  get isStreaming(): boolean {
    return this.#runs.length > 0
  }

  /** Lets a visitor in, and sends what follows the last frame that it has had. */
  join(visitor: Visitor, cursor: { streamId: string; seq: number }): void {
    this.#visitors.add(visitor)
    if (!cursor.streamId) {
      // A quick answer may be over before the page has dialled for it.
      if (this.isStreaming || this.#isMultiTurn) this.#replay(visitor, 0)
    } else if (cursor.streamId === this.#frames[0]?.stream_id) this.#replay(visitor, cursor.seq + 1)
    else visitor.askToResync(this.isStreaming ? 'stream_mismatch' : REQUEST_COMPLETED_RESYNC_REASON)
  }

  leave(visitor: Visitor): void {
    this.#visitors.delete(visitor)
  }

  enqueue(streamId: string, chunks: Run['chunks']): void {
    // A run sends its own failure as a frame.
    if (this.#runs.push({ streamId, chunks, stop: new AbortController() }) === 1) void this.#runAll()
  }

  /** Stops the reply with this stream id; without one, all. */
  stop(streamId?: string): void {
    for (const run of this.#runs) if (!streamId || run.streamId === streamId) run.stop.abort()
  }

  async #runAll(): Promise<void> {
    for (let run = this.#runs[0]; run; run = this.#runs[0]) {
      this.#frames = []
      const { streamId } = run
      this.#broadcast({ type: 'start', message_request_id: streamId })
      try {
        for await (const data of run.chunks(run.stop.signal)) this.#append(streamId, { type: 'assistant_delta', data })
        this.#append(streamId, { type: 'assistant_done' })
      } catch (error) {
        this.#append(streamId, { type: 'error', data: { type: 'error', errorText: error instanceof Error ? error.message : '' } })
        if (this.#isMultiTurn) this.#broadcast({ type: 'assistant_done', stream_id: streamId, seq: 0 })
      }
      this.#runs.shift()
    }
  }

  #append(streamId: string, content: ChatRoomFrame): void {
    const frame = { ...content, stream_id: streamId, seq: this.#frames.length }
    this.#frames.push(frame)
    this.#broadcast(frame)
  }

  #broadcast(frame: ChatRoomFrame): void {
    for (const visitor of this.#visitors) visitor.send(frame)
  }

  #replay(visitor: Visitor, from: number): void {
    for (const frame of this.#frames.slice(from)) visitor.send(frame)
  }
}
