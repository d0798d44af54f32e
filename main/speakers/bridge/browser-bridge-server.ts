/*
 * Listens on a Unix socket, passes the valid messages of its clients to a callback and tells those
 * clients about the recording. Starts and stops are queued, so the server, its heartbeat and the
 * socket file change in one transition at a time. Each client's text runs through a line splitter
 * and the message parser, and a new client first gets the current state. Later changes and
 * heartbeats go to all connected clients. Failures to listen are logged and answered with false.
 */
import { once } from 'node:events'
import { chmod, lstat, rm } from 'node:fs/promises'
import { createServer, type Server, type Socket } from 'node:net'
import { dirname } from 'node:path'
import type { DesktopMessage, ExtensionMessage } from '#shared/speakers/bridge-protocol.ts'
import { messageOf } from '../../core/errors/message-of.ts'
import { logger } from '../../core/log/logger.ts'
import { encodeDesktopMessage, parseExtensionMessage } from './bridge-messages.ts'
import { LineSplitter } from './line-splitter.ts'

/**
 * The operating system gives a socket address a small fixed space, on macOS 104 bytes with the
 * closing zero byte. A longer path is refused before any file is touched.
 */
const MAX_SOCKET_PATH_BYTES = 103
const MAX_CLIENTS = 8
const HEARTBEAT_INTERVAL_MS = 15_000
const MAX_UNREAD_BYTES = 65_536

export const log = logger.child({ service: 'BrowserBridge' })

export interface BrowserBridgeOptions {
  socketPath: string
  onMessage: (message: ExtensionMessage) => void
  heartbeatIntervalMs?: number
}

/** The socket at which the host programs of the browser extension call. Whatever goes wrong here, the app runs on without it. */
export class BrowserBridgeServer {
  readonly #options: BrowserBridgeOptions
  readonly #clients = new Set<Socket>()
  #server: Server | undefined
  #heartbeat: NodeJS.Timeout | undefined
  /**
   * The tail of the queue. It must not reject, or every later start and stop would be skipped.
   */
  #transitions: Promise<unknown> = Promise.resolve()
  #state = { recording: false, meetIdentification: false }

  constructor(options: BrowserBridgeOptions) {
    this.#options = options
  }

  /** Answers whether it listens. */
  start(): Promise<boolean> {
    return this.#inTurn(async () => this.#server !== undefined || (await this.#listen()))
  }

  stop(): Promise<void> {
    return this.#inTurn(async () => {
      const server = this.#server
      if (!server) return
      this.#server = undefined
      clearInterval(this.#heartbeat)
      // Closing a server waits for its open connections to end, so the clients have to be
      // destroyed first or stopping could hang.
      for (const client of this.#clients) client.destroy()
      this.#clients.clear()
      await new Promise((resolve) => server.close(resolve))
      await rm(this.#options.socketPath, { force: true })
    })
  }

  setRecordingState(state: { recording: boolean; meetIdentification: boolean; recordingId?: string }): void {
    const { recording, meetIdentification, recordingId = '' } = state
    const wasRecording = this.#state.recording
    // The state is stored even when recording hasn't changed. A new meetIdentification alone sends
    // nothing at once, but shows in the next heartbeat and in the status for new clients.
    this.#state = { recording, meetIdentification }
    if (recording === wasRecording) return
    this.#broadcast(recording ? { type: 'recording-started', recordingId, meetIdentification } : { type: 'recording-stopped' })
  }

  connectedClients(): number {
    return this.#clients.size
  }

  #inTurn<Result>(transition: () => Promise<Result>): Promise<Result> {
    // The caller gets the transition's own promise and sees its failure, while the queue keeps a
    // copy with the failure swallowed.
    const done = this.#transitions.then(transition)
    this.#transitions = done.catch(() => undefined)
    return done
  }

  async #listen(): Promise<boolean> {
    const { socketPath, heartbeatIntervalMs = HEARTBEAT_INTERVAL_MS } = this.#options
    const pathBytes = Buffer.byteLength(socketPath)
    if (pathBytes > MAX_SOCKET_PATH_BYTES) {
      log.warn('Browser bridge off: socket path is %d bytes (max %d)', pathBytes, MAX_SOCKET_PATH_BYTES)
      return false
    }
    if (!(await removeStaleSocket(socketPath))) return false
    const server = createServer((client) => this.#accept(client))
    try {
      // A socket gets its own mode only once it listens; until then its folder keeps other users out.
      await chmod(dirname(socketPath), 0o700)
      // Waiting for the event this way also rejects if the server emits an error first, which
      // leads to the catch below.
      await once(server.listen(socketPath), 'listening')
      await chmod(socketPath, 0o600)
    } catch (error) {
      server.close()
      log.warn('Browser bridge failed to listen: %s', messageOf(error, String(error)))
      return false
    }
    // From here on an error event has a listener. Without one, Node would throw it as an uncaught
    // exception.
    this.#server = server.on('error', (error) => log.warn('Browser bridge server error: %s', error.message))
    this.#heartbeat = setInterval(() => this.#broadcast({ type: 'heartbeat', ...this.#state }), heartbeatIntervalMs)
    log.info('Browser bridge listening')
    return true
  }

  #accept(client: Socket): void {
    if (this.#clients.size >= MAX_CLIENTS) return void client.destroy()
    this.#clients.add(client)
    const splitter = new LineSplitter()
    let rejected = 0
    // Decoding on the stream holds back a character whose bytes are split over two chunks, so the
    // splitter gets whole characters.
    client.setEncoding('utf8').on('data', (chunk: string) => {
      for (const line of splitter.push(chunk)) {
        const message = parseExtensionMessage(line)
        if (message) this.#options.onMessage(message)
        else rejected += 1
      }
    })
    // The listener is needed even though close follows, since an error event without one would be
    // thrown.
    client.on('error', () => this.#clients.delete(client))
    client.on('close', () => {
      this.#clients.delete(client)
      if (rejected > 0) log.warn('Browser bridge client closed after %d rejected messages', rejected)
    })
    send(client, { type: 'status', ...this.#state })
  }

  #broadcast(message: DesktopMessage): void {
    for (const client of this.#clients) send(client, message)
  }
}

/** A client that has stopped reading loses its place, or all that it is told would pile up here. */
function send(client: Socket, message: DesktopMessage): void {
  // The check comes before the write, so the waiting data can pass the limit by one message before
  // the next send drops the client. Its close event then removes it from the set.
  if (client.writableLength > MAX_UNREAD_BYTES) client.destroy()
  if (!client.destroyed) client.write(encodeDesktopMessage(message))
}

/** Answers whether the path is free. */
async function removeStaleSocket(path: string): Promise<boolean> {
  // A symbolic link is looked at itself, not followed, so it counts as a non-socket and stays. If
  // the path can't be examined it passes as free, and listening then reports the real trouble.
  const file = await lstat(path).catch(() => undefined)
  if (!file) return true
  if (!file.isSocket()) {
    log.warn('Browser bridge off: a non-socket file already exists at the socket path')
    return false
  }
  try {
    await rm(path)
    return true
  } catch (error) {
    log.warn('Browser bridge could not remove a stale socket: %s', messageOf(error, String(error)))
    return false
  }
}
