/*
 * Runs an HTTP and WebSocket server on the loopback address, so that a client under test speaks to
 * it through real sockets. HTTP requests are noted and answered by a callback; a socket becomes a
 * stream, whose messages are noted on it and passed to the callbacks for opening, start and
 * finalize. A test replaces these to script other behaviour, and reads the notes afterwards.
 * Breaches of the order start, audio, finalize are gathered meanwhile and thrown only on closing,
 * so a test that never closes the gateway does not see them.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type WebSocket, WebSocketServer } from 'ws'
import { decodeClientMessage, type ServerFrame, type StartFrame } from '#packages/transcription-protocol/index.ts'

const READY = { type: 'ready', protocol_version: 1, provider_epoch: 0, track_count: 2, unacknowledged_handoff_ms: 0 }

/** One stream as the gateway sees it. */
export class ScriptedStream {
  readonly socket: WebSocket
  /** The stream id and the sealed session of the address. */
  readonly address: { streamId: string; session: string | null }
  start: StartFrame | undefined
  readonly audio: Buffer[] = []
  isFinalizing = false

  constructor(socket: WebSocket, url: URL) {
    this.socket = socket
    this.address = { streamId: decodeURIComponent(url.pathname.split('/').at(-1) ?? ''), session: url.searchParams.get('session') }
  }

  /** Sends frames, or texts that are none, so that they arrive in one piece. */
  send(...frames: (Partial<ServerFrame> | string)[]): void {
    // The ws library keeps its TCP socket in a private field, hence the cast. While corked, that
    // socket holds back the writes of all frames until uncork flushes them together.
    const connection = (this.socket as unknown as { _socket: NodeJS.WriteStream })._socket
    connection.cork()
    // A stream_id in the frame itself wins, as the frame is spread last. A text goes out as it is,
    // even when it is no JSON.
    for (const frame of frames)
      this.socket.send(typeof frame === 'string' ? frame : JSON.stringify({ stream_id: this.address.streamId, ...frame }))
    connection.uncork()
  }

  ready(): void {
    this.send(READY as Partial<ServerFrame>)
  }

  segment(text: string, more: object = {}): void {
    // Sequences stay 0 from call to call, so a test that sends several segments has to number them
    // through more, which overrides everything here.
    const window = { provider_epoch: 0, sequence: 0, window_sequence: 0, start_ms: 0, end_ms: 900, track: 0 }
    this.send({ type: 'segment', text, is_final: true, language_code: null, speaker: null, ...window, ...more } as Partial<ServerFrame>)
  }

  finalized(): void {
    this.send({ type: 'finalized', last_segment_sequence: 0 })
  }
}

/**
 * Backend and gateway of a test, on this machine. They behave well until a test says otherwise, and note whatever a client may
 * not do.
 */
export class ScriptedGateway {
  readonly streams: ScriptedStream[] = []
  readonly sessionRequests: { headers: IncomingMessage['headers']; body: string }[] = []
  /** What the backend answers to a request for a session. */
  onSessionRequest = (response: ServerResponse): void => {
    // An unescaped + in a query is read back as a space, so address.session equals this value only
    // if the client encoded it.
    response.end(JSON.stringify({ success: true, session: 'sealed+/=', expiresAt: Date.now() + 60_000 }))
  }
  onOpen = (_stream: ScriptedStream): void => {}
  onStart = (stream: ScriptedStream): void => stream.ready()
  onFinalize = (stream: ScriptedStream): void => stream.finalized()

  readonly #violations: string[] = []
  readonly #server = createServer((request, response) => void this.#answer(request, response))

  static async open(): Promise<ScriptedGateway> {
    const gateway = new ScriptedGateway()
    const sockets = new WebSocketServer({ server: gateway.#server })
    sockets.on('connection', (socket, request) => gateway.#admit(socket, new URL(request.url ?? '', 'http://localhost')))
    // Port 0 lets the system pick a free one, which host can tell only once the server listens.
    await once(gateway.#server.listen(0, '127.0.0.1'), 'listening')
    return gateway
  }

  get host(): string {
    return `127.0.0.1:${(this.#server.address() as AddressInfo).port}`
  }

  get lastStream(): ScriptedStream {
    const stream = this.streams.at(-1)
    if (!stream) throw new Error('No stream was opened')
    return stream
  }

  /** Fails when a client did what it may not do. */
  close(): void {
    // WebSockets are ended one by one, since closeAllConnections leaves upgraded connections
    // alone. All is shut before the check below can throw.
    for (const { socket } of this.streams) socket.terminate()
    this.#server.closeAllConnections()
    this.#server.close()
    if (this.#violations.length > 0) throw new Error(`The client broke the protocol: ${this.#violations.join(', ')}`)
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    this.sessionRequests.push({ headers: request.headers, body: (await request.toArray()).join('') })
    this.onSessionRequest(response)
  }

  #admit(socket: WebSocket, url: URL): void {
    const stream = new ScriptedStream(socket, url)
    this.streams.push(stream)
    this.onOpen(stream)
    socket.on('message', (data: Buffer, isBinary) => {
      if (isBinary) this.#takeAudio(stream, data)
      else this.#takeCommand(stream, data.toString())
    })
  }

  #takeAudio(stream: ScriptedStream, chunk: Buffer): void {
    // A breach is noted, yet the audio is still stored.
    if (!stream.start) this.#violations.push('audio before start')
    if (stream.isFinalizing) this.#violations.push('audio after finalize')
    stream.audio.push(chunk)
  }

  #takeCommand(stream: ScriptedStream, text: string): void {
    const message = decodeClientMessage(text)
    if (!message.ok) {
      this.#violations.push(`${message.code}: ${message.detail}`)
    } else if (message.frame.type === 'start') {
      // Set before the callback, so that onStart can read the frame.
      stream.start = message.frame
      this.onStart(stream)
    } else {
      if (stream.isFinalizing) this.#violations.push('second finalize')
      stream.isFinalizing = true
      this.onFinalize(stream)
    }
  }
}
