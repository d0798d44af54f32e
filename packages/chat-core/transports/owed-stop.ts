import { WSMessageType, type StopFrame } from '../model/index.ts'
import type { RoomConnection } from '../room/room-connection.ts'
import type { StreamStatus } from '../room/room-status.ts'

const STOP_CHECK_MS = 5000

interface StopOwner {
  connection: RoomConnection
  /** Opens a socket to the room. */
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
  #timer: ReturnType<typeof setInterval> | undefined

  constructor(owner: StopOwner) {
    this.#owner = owner
  }

  get isOwed(): boolean {
    return this.#frame !== undefined
  }

  /** The room knows a stream by its name only while it runs. Without one the stop is for whatever the room is doing, or about to do. */
  send(streamId: string | undefined): void {
    this.settle()
    this.#frame = { type: WSMessageType.STOP, stream_id: streamId }
    this.#timer = setInterval(() => this.#pursue(), STOP_CHECK_MS)
    if (this.#owner.connection.isOpen) this.deliver()
    else this.#owner.dial()
  }

  deliver(): void {
    const { connection } = this.#owner
    if (this.#frame && connection.send(this.#frame)) connection.heartbeat.probe()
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
    const check = (status: StreamStatus) => status === 'not_streaming' && this.isOwed && connection.isOpen && onRunEnded()
    // When nobody knows, the next check asks again.
    getRoomStatus().then(check, () => {})
  }
}
