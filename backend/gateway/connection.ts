/*
 * Writes frames to one client's socket and lets tests disturb that. Ordinary frames and errors
 * pass through #answer, which drops them once the stream is stalled and holds them back when it is
 * late; cutting and a requested close go straight to the socket. Depending on the trouble, undergo
 * acts at once or sets state that later writes obey.
 */
import type { Duplex } from 'node:stream'
import { WebSocket } from 'ws'
import { isRetryable, type ProtocolErrorCode, type ServerFrame } from '#packages/transcription-protocol/index.ts'
import type { Trouble } from './misbehaviour.ts'

const POLICY_VIOLATION = 1008
/**
 * A WebSocket close frame has room for 125 bytes, and its code takes two of them.
 */
const MAX_REASON_LENGTH = 123

/** The gateway's end of one stream's socket, with the trouble that tests make for it. */
export class Connection {
  readonly #webSocket: WebSocket
  readonly #socket: Duplex
  #delayMs = 0
  #isStalled = false
  #isReady = false
  #errorWithReady: ProtocolErrorCode | undefined

  constructor(webSocket: WebSocket, socket: Duplex) {
    this.#webSocket = webSocket
    this.#socket = socket
  }

  get isOpen(): boolean {
    // A stalled stream counts as closed, so that Outbox keeps its final segments for the
    // recording's next stream.
    return this.#webSocket.readyState === WebSocket.OPEN && !this.#isStalled
  }

  send(frame: ServerFrame): void {
    this.#isReady ||= frame.type === 'ready'
    const error = frame.type === 'ready' ? this.#errorWithReady : undefined
    this.#answer(() => {
      // Both leave in one write.
      this.#socket.cork()
      this.#webSocket.send(JSON.stringify(frame))
      if (error) this.#end(error, 'A test asked for this error')
      this.#socket.uncork()
    })
  }

  /** Ends the stream with an error. The reason is for whoever reads the client's log. */
  fail(code: ProtocolErrorCode, reason: string): void {
    this.#answer(() => this.#end(code, reason))
  }

  /** Breaks the connection without a word. */
  cut(): void {
    this.#webSocket.terminate()
  }

  undergo(trouble: Trouble): void {
    switch (trouble.kind) {
      case 'drop':
        return this.cut()
      case 'stall':
        this.#isStalled = true
        return this.#webSocket.pause()
      case 'late':
        this.#delayMs = trouble.ms
        return
      case 'error':
        // Before ready the error is only noted, and send lets it out right behind the ready frame.
        if (this.#isReady) this.fail(trouble.code, 'A test asked for this error')
        else this.#errorWithReady = trouble.code
        return
      case 'close':
        return this.#webSocket.close(trouble.code)
    }
  }

  #answer(write: () => void): void {
    if (this.#isStalled) return
    if (this.#delayMs > 0) setTimeout(write, this.#delayMs)
    else write()
  }

  /**
   * Writes directly, as its callers are already inside #answer and a second pass would delay the
   * error twice.
   */
  #end(code: ProtocolErrorCode, reason: string): void {
    const frame: ServerFrame = { type: 'error', stream_id: null, code, retryable: isRetryable(code), recording_id: null }
    this.#webSocket.send(JSON.stringify(frame))
    // Whatever isn't printable ASCII becomes a question mark. Each character then takes one byte,
    // so the cut at 123 characters also keeps to 123 bytes.
    this.#webSocket.close(POLICY_VIOLATION, reason.replaceAll(/[^ -~]/g, '?').slice(0, MAX_REASON_LENGTH))
  }
}
