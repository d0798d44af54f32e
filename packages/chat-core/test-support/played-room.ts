/*
 * Plays the room's side of a conversation for tests, by putting fakes in place of the global
 * WebSocket, fetch and timers. A test builds a room, makes a transport from its options and
 * assigns the chat, then alternates between asking or resuming and sending frames. Each socket
 * that the code under test opens is added to the dials, and the helpers act on the latest one.
 * Most helpers end by moving the fake clock, without which no socket would open.
 */
import { onTestFinished, vi } from 'vitest'
import type { Chat } from '../engine/chat.ts'
import type { BackendChatMessage, ChatChunk, UIMessage } from '../model/index.ts'
import type { LogAttributes } from '../room/room-log.ts'
import type { RoomTransportOptions } from '../transports/transport-options.ts'

type Sent = { type: string; stream_id?: string; payload?: { message_request_id: string; mid_turn?: true } }

export const pass = (ms = 10) => vi.advanceTimersByTimeAsync(ms)

/** A stored conversation in which the user and the assistant take turns. */
export function rowsOf(...texts: string[]): BackendChatMessage[] {
  return texts.map((text, place) => ({ id: `m${place}`, role: place % 2 ? 'assistant' : 'user', content: [{ type: 'TEXT', text }] }))
}

/** The chunks with which a reply begins. */
export function opening(delta: string, messageId = 'm1'): ChatChunk[] {
  return [{ type: 'start', messageId }, { type: 'text-start', id: 't' }, more(delta)]
}

export const more = (delta: string): ChatChunk => ({ type: 'text-delta', id: 't', delta })

/** A room that does only what the test tells it, on a clock that only the test moves. Engine and reconnecting socket are the real ones. */
export class PlayedRoom {
  readonly dials: PlayedSocket[] = []
  readonly heard: Sent[] = []
  readonly logged: (LogAttributes & { message: string })[] = []
  isReachable = true
  answersPings = false
  /** Undefined makes the status request fail. */
  isStreaming: boolean | undefined = true
  readHistory = async (): Promise<BackendChatMessage[]> => []
  /**
   * Assigned by the test after construction, because the chat needs a transport that is made from
   * these options. The options therefore reach it through functions that run later.
   */
  chat!: Chat

  constructor() {
    vi.useFakeTimers()
    // Binding puts this room in front of the constructor's arguments, so that a plain new
    // WebSocket(url) registers itself here.
    vi.stubGlobal('WebSocket', PlayedSocket.bind(null, this))
    // An undefined isStreaming is not a boolean, so fetchRoomStatus rejects it as an invalid
    // status although the response is ok.
    vi.stubGlobal('fetch', async () => ({ ok: true, json: async () => ({ is_streaming: this.isStreaming }) }))
    // Registers with the running test, so a room has to be created inside one.
    onTestFinished(() => void vi.useRealTimers().unstubAllGlobals())
  }

  get options(): RoomTransportOptions {
    // The message is spread last, so an attribute of the same name cannot hide it.
    const note = (message: string, attributes?: LogAttributes) => void this.logged.push({ ...attributes, message })
    return {
      getHost: () => 'rooms.example',
      getAuthToken: () => 'cookie',
      clientType: 'test',
      getMessages: () => this.chat.messages,
      resumeStream: () => void this.chat.resumeStream(),
      hydrationSinks: { setMessages: (messages) => (this.chat.messages = messages) },
      logger: { debug: note, info: note, warn: note, error: note },
      timing: { redialDelayMs: 1000 }
    }
  }

  /** The text of each message on screen. */
  get texts(): string[] {
    const textOf = ({ parts }: UIMessage) => parts.map((part) => (part.type === 'text' ? part.text : '')).join('')
    return this.chat.messages.map(textOf)
  }

  /** Asks, and answers with the id of the stream that is to answer. */
  async ask(text: string): Promise<string> {
    // Not awaited, since the answer needs frames that the test has yet to play. Moving the clock
    // lets the dial open and the prompt go out.
    void this.chat.sendMessage({ text })
    await pass()
    return this.heard.at(-1)?.payload?.message_request_id ?? ''
  }

  async resume(): Promise<void> {
    void this.chat.resumeStream()
    await pass()
  }

  async send(...frames: (object | string)[]): Promise<void> {
    const socket = this.dials.at(-1)
    for (const frame of frames) socket?.say(typeof frame === 'string' ? frame : JSON.stringify(frame))
    await pass()
  }

  /** Sends chunks under the numbers from `from` on; "done" ends the stream. */
  stream(stream_id: string, from: number, ...chunks: unknown[]): Promise<void> {
    const frameOf = (data: unknown) => (data === 'done' ? { type: 'assistant_done' } : { type: 'assistant_delta', data })
    // Numbers follow the place in the list: from 3, a chunk and "done" get seq 3 and 4.
    return this.send(...chunks.map((data, place) => ({ ...frameOf(data), stream_id, seq: from + place })))
  }

  /**
   * In the WebSocket standard 1006 stands for a connection that broke off without a close frame.
   */
  async hangUp(code = 1006): Promise<void> {
    this.dials.at(-1)?.end(code)
    await pass()
  }
}

class PlayedSocket extends EventTarget {
  readyState = 0
  readonly url: URL
  readonly #room: PlayedRoom

  constructor(room: PlayedRoom, url: string) {
    super()
    this.#room = room
    this.url = new URL(url)
    room.dials.push(this)
    // The delay lets the caller attach its listeners first, and runs on the fake clock.
    setTimeout(() => {
      // A socket closed before its turn must not open afterwards.
      if (this.readyState !== 0) return
      this.readyState = room.isReachable ? 1 : 3
      this.dispatchEvent(new Event(room.isReachable ? 'open' : 'error'))
    })
  }

  send(text: string): void {
    // A ping is bare text and not JSON, so it is wrapped to fit the list.
    this.#room.heard.push(text === 'ping' ? { type: text } : (JSON.parse(text) as Sent))
    if (text === 'ping' && this.#room.answersPings) this.say('pong')
  }

  /**
   * Fires no close event, unlike a browser's socket. The event comes from end(), when the test
   * hangs up.
   */
  close(): void {
    this.readyState = 3
  }

  say(data: string): void {
    if (this.readyState === 1) this.dispatchEvent(new MessageEvent('message', { data }))
  }

  end(code: number): void {
    this.close()
    this.dispatchEvent(Object.assign(new Event('close'), { code, reason: '' }))
  }
}
