/*
 * Exchanges commands and events with the browser over one stream in each direction, shared by a
 * session per target. A command gets a number and waits in a table until the answer with that
 * number settles its promise. A message without a number is an event, emitted on the session it
 * names or else on the browser's own. Ending a session or losing a stream rejects the commands
 * that still wait for it.
 */
import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts'

export type DevtoolsCommand = keyof ProtocolMapping.Commands
export type DevtoolsEvent = keyof ProtocolMapping.Events
export type CommandParameters<C extends DevtoolsCommand> = ProtocolMapping.Commands[C]['paramsType']
export type CommandAnswer<C extends DevtoolsCommand> = ProtocolMapping.Commands[C]['returnType']

type SessionEvents = { [E in DevtoolsEvent]: ProtocolMapping.Events[E] }

interface IncomingMessage {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

interface PendingCommand {
  method: string
  sessionId: string | undefined
  resolve(answer: unknown): void
  reject(error: Error): void
}

/** One target's share of the connection: commands to it, and its events under their protocol names. */
export class DevtoolsSession extends EventEmitter<SessionEvents> {
  readonly #connection: DevtoolsConnection
  /**
   * Undefined for the browser's own session; `JSON.stringify` then leaves `sessionId` out of the
   * message.
   */
  readonly id: string | undefined

  constructor(connection: DevtoolsConnection, id?: string) {
    super()
    this.#connection = connection
    this.id = id
  }

  send<C extends DevtoolsCommand>(method: C, ...[params]: CommandParameters<C>): Promise<CommandAnswer<C>> {
    return this.#connection.send(method, params, this.id) as Promise<CommandAnswer<C>>
  }

  /** For a command whose outcome changes nothing: a page that has just gone cannot answer. */
  post<C extends DevtoolsCommand>(method: C, ...parameters: CommandParameters<C>): void {
    this.send(method, ...parameters).catch(() => {})
  }
}

/** The browser's control connection: JSON messages, each ended by a zero byte, over two pipes that no other program can reach. */
export class DevtoolsConnection {
  readonly browser = new DevtoolsSession(this)
  readonly closed: Promise<void>
  readonly #output: Writable
  readonly #sessions = new Map<string, DevtoolsSession>()
  readonly #pending = new Map<number, PendingCommand>()
  #lastId = 0
  #isOpen = true
  /**
   * Pieces of a message whose zero byte has not arrived yet.
   */
  #unfinished: Buffer[] = []

  constructor(output: Writable, input: Readable) {
    this.#output = output
    input.on('data', (bytes: Buffer) => this.#read(bytes))
    this.closed = new Promise((resolve) => {
      const close = (): void => {
        this.#close()
        resolve()
      }
      input.on('close', close).on('error', close)
      output.on('error', close)
    })
  }

  session(id: string): DevtoolsSession {
    let session = this.#sessions.get(id)
    // Commands and incoming events must meet on the same object, or listeners would miss what
    // `#receive` emits.
    if (!session) this.#sessions.set(id, (session = new DevtoolsSession(this, id)))
    return session
  }

  /** Tells whoever uses the session that its target is gone, which leaves commands without an answer. */
  endSession(id: string): void {
    for (const [command, { method, sessionId, reject }] of this.#pending) {
      if (sessionId !== id) continue
      this.#pending.delete(command)
      reject(new Error(`${method}: the window is gone`))
    }
    // Emitted on the ended session itself, with its own id, by which `guardFrames` tells it from
    // the detaching of a frame inside the page.
    this.#sessions.get(id)?.emit('Target.detachedFromTarget', { sessionId: id })
    this.#sessions.delete(id)
  }

  endAllSessions(): void {
    // Walks a copy of the ids, since `endSession` removes entries and its listeners may ask for
    // new sessions.
    for (const id of [...this.#sessions.keys()]) this.endSession(id)
  }

  send(method: string, params: unknown, sessionId?: string): Promise<unknown> {
    if (!this.#isOpen) return Promise.reject(new Error(`${method}: the browser is gone`))
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      // Entered before the write, so that the answer finds its command.
      this.#pending.set(id, { method, sessionId, resolve, reject })
      this.#output.write(JSON.stringify({ id, method, params, sessionId }) + '\0')
    })
  }

  #read(bytes: Buffer): void {
    let start = 0
    // One chunk may hold several messages or a part of one. With `{"id":1}`, a zero byte and
    // `{"id"`, the zero is at 8: the first eight bytes are parsed, and the rest from 9 on waits
    // for the next chunk.
    for (let end = bytes.indexOf(0); end >= 0; end = bytes.indexOf(0, start)) {
      this.#unfinished.push(bytes.subarray(start, end))
      // Decoded after joining, because a chunk may end in the middle of a character of several
      // bytes.
      const text = (this.#unfinished.length === 1 ? this.#unfinished[0]! : Buffer.concat(this.#unfinished)).toString()
      this.#unfinished = []
      start = end + 1
      this.#receive(JSON.parse(text) as IncomingMessage)
    }
    if (start < bytes.length) this.#unfinished.push(bytes.subarray(start))
  }

  #receive(message: IncomingMessage): void {
    if (message.id === undefined) {
      const session = message.sessionId === undefined ? this.browser : this.session(message.sessionId)
      try {
        session.emit(message.method as 'Page.frameNavigated', message.params as never)
      } catch (error) {
        // A listener that fails must not keep the next messages from being read.
        queueMicrotask(() => {
          throw error
        })
      }
      return
    }
    // An answer that comes after `endSession` has rejected its command finds no entry and is
    // dropped.
    const command = this.#pending.get(message.id)
    this.#pending.delete(message.id)
    if (message.error) command?.reject(new Error(`${command.method}: ${message.error.message}`))
    else command?.resolve(message.result)
  }

  #close(): void {
    // Set first, so that a command sent from now on is rejected at once instead of waiting in the
    // table. A second call, as when an error is followed by a close, finds the table empty.
    this.#isOpen = false
    for (const { method, reject } of this.#pending.values()) reject(new Error(`${method}: the browser is gone`))
    this.#pending.clear()
  }
}
