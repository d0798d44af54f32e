/*
 * Sends a room's frames to one socket and puts a planned trouble in place of a chunk when one is
 * due. Being stalled or asked to resync is never undone, so such a page has to connect again to be
 * served.
 */
import type { WebSocket } from 'ws'
import { AUTH_TOKEN_EXPIRED, type ChatRoomFrame } from '#packages/chat-core/model/index.ts'
import type { Trouble } from './chat-trouble.ts'

const CLOSE_CODE_AUTH_EXPIRED = 4401

interface Door {
  /** The trouble that is due in place of the chunk with this number. */
  troubleAt(seq: number): Trouble | undefined
  revoke(cookie: string): void
}

/** A page's connection to a room. */
export class Visitor {
  cookie: string
  /** Whether any stream's frame has gone to this connection. */
  hasHeardStream = false
  readonly #socket: WebSocket
  readonly #door: Door
  #isStalled = false
  #isAskedToResync = false

  constructor(socket: WebSocket, cookie: string, door: Door) {
    this.#socket = socket
    this.cookie = cookie
    this.#door = door
  }

  /** Whether it is still heard and answered. */
  get isServed(): boolean {
    return this.#socket.readyState === this.#socket.OPEN && !this.#isStalled && !this.#isAskedToResync
  }

  send(frame: ChatRoomFrame | 'pong'): void {
    if (!this.isServed) return
    // Only reply chunks can meet a trouble; pongs, starts, ends and errors go out as they are.
    const seq = frame !== 'pong' && frame.type === 'assistant_delta' ? frame.seq : undefined
    const trouble = seq === undefined ? undefined : this.#door.troubleAt(seq)
    // The chunk itself is lost in every case. For 'skip' `suffer` does nothing more, so the page
    // gets 4 and then 6.
    if (trouble) this.suffer(trouble)
    else this.#socket.send(frame === 'pong' ? frame : JSON.stringify(frame))
    this.hasHeardStream ||= seq !== undefined
  }

  sendError(errorText: string): void {
    this.send({ type: 'error', data: { type: 'error', errorText } })
  }

  askToResync(reason: string): void {
    this.send({ type: 'resync_required', reason })
    // Set after sending, because `send` would otherwise hold back the resync frame itself.
    this.#isAskedToResync = true
  }

  refuseCredential(): void {
    this.sendError(JSON.stringify({ message: 'The session has expired.', details: { error_code: AUTH_TOKEN_EXPIRED } }))
    this.#socket.close(CLOSE_CODE_AUTH_EXPIRED)
  }

  suffer(trouble: Trouble): void {
    if (trouble === 'drop') this.#socket.terminate()
    if (trouble === 'stall') this.#isStalled = true
    if (trouble === 'resync') this.askToResync('gap_detected')
    if (trouble !== 'expire') return
    // Revoked first, so that the cookie is already invalid when the page hears of it.
    this.#door.revoke(this.cookie)
    this.refuseCredential()
  }
}
