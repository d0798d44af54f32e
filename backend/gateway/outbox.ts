import type { SegmentFrame } from '#packages/transcription-protocol/index.ts'
import type { Connection } from './connection.ts'

/**
 * The way of one recording's segments to its client. What was still being understood when a connection broke goes out with the
 * recording's next stream.
 */
export class Outbox {
  #connection: Connection | undefined
  readonly #missed: SegmentFrame[] = []

  connect(connection: Connection): void {
    // A client that opens another stream has given up the one before, also where this end hasn't noticed.
    this.#connection?.cut()
    this.#connection = connection
    for (const segment of this.#missed.splice(0)) this.send(segment)
  }

  send(segment: SegmentFrame): void {
    if (this.#connection?.isOpen) this.#connection.send(segment)
    else if (segment.is_final) this.#missed.push(segment)
  }
}
