/*
 * Gives tests a transport whose streams they feed by hand, and a builder for stored messages. A
 * test sets the static `status`, lets the engine construct the transport, and then reaches that
 * instance through `latest`. Sending and reconnecting both open a new stream, whose controller is
 * kept so that `answer` can write to it. Hydration runs the rows through chat-core's own
 * transforms, so the engine receives messages in the shape those produce.
 */
import { vi } from 'vitest'
import { transformInFlightMessages, transformMessages, type BackendChatMessage, type ChatChunk } from '#packages/chat-core/model/index.ts'
import type { AgentTransportOptions, ChatTransportOptions, HydrationSinks } from '#packages/chat-core/transports/transport-options.ts'
import type { RoomStatus } from '../instance/room-access.ts'

/** Stands for either transport under the real engine: the test says what the room answers and sends. */
export class FakeTransport {
  /**
   * Unset until the first construction and replaced by each later one. Like `status`, it belongs
   * to the class and so carries over from one test to the next in the same module.
   */
  static latest: FakeTransport
  static status: RoomStatus
  readonly options: ChatTransportOptions & AgentTransportOptions
  /** The stream that the engine was given last. */
  stream: ReadableStreamDefaultController<ChatChunk> | undefined
  /**
   * Binding keeps the private method tied to this instance even if the spy is called detached from
   * it. The spy records its calls and still opens a stream.
   */
  readonly sendMessages = vi.fn(this.#open.bind(this))
  readonly reconnectToStream = vi.fn(this.#open.bind(this))
  readonly sendDeferredToolResponse = vi.fn()
  readonly trackBackgroundToolCalls = vi.fn()
  readonly requestUserStop = vi.fn(() => false)
  readonly dispose = vi.fn()

  constructor(options: FakeTransport['options']) {
    this.options = options
    FakeTransport.latest = this
  }

  async getWebSocketStreamStatus(): Promise<RoomStatus> {
    // The method is async, so the throw reaches the caller as a rejected promise. That is how a
    // test plays a status check that fails, as opposed to one that returns an answer.
    if (FakeTransport.status === 'unknown') throw new Error('Status check failed: 503')
    return FakeTransport.status
  }

  hydrate(rows: BackendChatMessage[], { setMessages }: HydrationSinks, { streamInFlight = false }): void {
    // The flag does two things: it picks the transform for the rows, and it is handed on to
    // `setMessages` with the result. Left out, it counts as false and the rows are treated as
    // finished messages.
    setMessages((streamInFlight ? transformInFlightMessages : transformMessages)(rows).messages, streamInFlight)
  }

  /** Sends a whole answer. */
  answer(text: string): void {
    // Both chunks carry the id 't', which ties the delta to the text part just started. Before any
    // stream is open, `?.` makes the whole method do nothing. After the close, another answer
    // needs a newly opened stream, since a closed controller throws on `enqueue`.
    this.stream?.enqueue({ type: 'text-start', id: 't' })
    this.stream?.enqueue({ type: 'text-delta', id: 't', delta: text })
    this.stream?.close()
  }

  async #open(): Promise<ReadableStream<ChatChunk>> {
    // `start` runs while the stream is being constructed, so `stream` is set before the caller
    // gets the result. A second opening replaces the controller, and `answer` can then no longer
    // reach the earlier stream. `void` keeps the assignment from returning the controller as the
    // result of `start`.
    return new ReadableStream({ start: (stream) => void (this.stream = stream) })
  }
}

/** Stored rows that alternate between the user and the assistant. */
export function storedRows(...texts: string[]): BackendChatMessage[] {
  const created_at = new Date().toISOString()
  // Even places are the user's: `storedRows('Hi', 'Hello')` gives m0 from the user and m1 from the
  // assistant. The rows share one `created_at`, so only their place in the array and their ids
  // tell the order.
  return texts.map((text, place) => ({
    id: `m${place}`,
    role: place % 2 ? 'assistant' : 'user',
    created_at,
    content: [{ type: 'TEXT', text }]
  }))
}
