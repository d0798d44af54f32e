import type { StopFrame } from '../model/index.ts'
import type { RoomConnection } from '../room/room-connection.ts'
import type { StreamStatus } from '../room/room-status.ts'

const STOP_CHECK_MS = 5000
/** For so long a run that was stopped before it began may still begin. Until then the room says that nothing streams. */
const LATE_RUN_MS = 15_000

interface StopOwner {
  connection: RoomConnection
  /** Opens a socket to the room, unless there is one already. */
  dial(): void
  /** A rejection means that nobody knows. */
  getRoomStatus(): Promise<StreamStatus>
  /** Nothing runs in the room any more. */
  onRunEnded(): void
}

/**
 * The user's stop. It is owed until the run is known to have ended, whatever becomes of the turn and of its socket: a run that goes on may
 * still change customer data.
 */
export class OwedStop {
  readonly #owner: StopOwner
  #frame: StopFrame | undefined
  #sentAt = 0
  #timer: ReturnType<typeof setInterval> | undefined

  constructor(owner: StopOwner) {
    this.#owner = owner
  }

  get isOwed(): boolean {
    return this.#frame !== undefined
  }

  send(frame: StopFrame): void {
    this.settle()
    this.#frame = frame
    this.#sentAt = Date.now()
    this.#timer = setInterval(() => this.#pursue(), STOP_CHECK_MS)
    this.deliver()
    this.#pursue()
  }

  /** Writes it to the socket that is open, if one is. */
  deliver(): void {
    const { connection } = this.#owner
    if (this.#frame && connection.send(this.#frame)) connection.heartbeat.probe()
  }

  /** A run that begins only now has not heard of the stop. */
  noteRun(streamId: string | undefined): void {
    if (!streamId || !this.#frame || this.#frame.stream_id) return
    this.#frame.stream_id = streamId
    this.deliver()
  }

  /** The run has ended, unless the stream that did is known to be another. Answers whether that settled a stop. */
  settle(endedStreamId?: string): boolean {
    if (!this.#frame || (endedStreamId && this.#frame.stream_id && endedStreamId !== this.#frame.stream_id)) return false
    this.#frame = undefined
    clearInterval(this.#timer)
    return true
  }

  #pursue(): void {
    const { connection, dial, getRoomStatus, onRunEnded } = this.#owner
    if (!connection.isOpen) return dial()
    const frame = this.#frame
    const check = (status: StreamStatus) => {
      if (status === 'streaming' || frame !== this.#frame || !connection.isOpen) return
      // A run that has no stream yet hears only of a stop that names none.
      if (!frame?.stream_id) connection.send({ type: 'stop' })
      if (frame?.stream_id || Date.now() - this.#sentAt >= LATE_RUN_MS) onRunEnded()
    }
    // When nobody knows, the next check asks again.
    getRoomStatus().then(check, () => {})
  }
}
