/*
 * Carries messages both ways between the main process and the documents of one page, as encoded
 * text over a devtools session. Incoming slices are gathered per document, decoded once complete
 * and passed to the window's callbacks or the shared channels. Answers go back to the document
 * that asked, events to the current one. A document has to be added before it is heard, and an
 * event without a current document is dropped.
 */
import {
  decodeMessage,
  DISPLAY_CAPTURE,
  encodeMessage,
  type BytesText,
  type MainMessage,
  type PageMessage,
  type WindowSignal
} from '../page-runtime/message-codec.ts'
import { app } from './app.ts'
import type { DevtoolsSession } from './devtools-connection.ts'
import { pageChannels, type MessageSource } from './page-channels.ts'
import { RECEIVER, type BridgeScript } from './page-scripts.ts'

const base64: BytesText = {
  // The offset and length keep to the view's own bytes where it covers just a part of a larger
  // buffer.
  toText: (bytes) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  fromText: (text) => Buffer.from(text, 'base64')
}

export interface PageMessagesOptions {
  source: MessageSource
  bridge: BridgeScript | undefined
  onSignal: (signal: WindowSignal) => void
  /** A link was followed that leads out of the page. */
  onLink: (url: string) => void
}

/** The messages between a page's documents and the main process. */
export class PageMessages {
  readonly #options: PageMessagesOptions
  #session: DevtoolsSession | undefined
  /** The execution contexts of the app's own documents in the main frame, each with the slices of the message it is sending. */
  readonly #documents = new Map<number, string[]>()
  #current: number | undefined

  constructor(options: PageMessagesOptions) {
    this.#options = options
  }

  /** True while there is a document to hear an event. */
  get hasDocument(): boolean {
    return this.#current !== undefined
  }

  addDocument(session: DevtoolsSession, id: number): void {
    this.#session = session
    this.#documents.set(id, [])
    this.#current = id
  }

  removeDocument(id: number): void {
    this.#documents.delete(id)
    // If a newer document was added before this one is removed, the newer one stays current.
    if (this.#current === id) this.#current = undefined
  }

  removeAllDocuments(): void {
    this.#documents.clear()
    this.#current = undefined
  }

  sendEvent(channel: string, values: unknown[]): void {
    this.#post({ kind: 'event', channel, values }, this.#current)
  }

  /** Takes one slice of a message. Only the app's own documents are heard. */
  receive(document: number, slice: string): void {
    const slices = this.#documents.get(document)
    if (!slices) return
    // The first character only tells whether more follows: +ab and then cd behind any other sign
    // give abcd.
    slices.push(slice.slice(1))
    if (slice.startsWith('+')) return
    const text = slices.length === 1 ? slices[0]! : slices.join('')
    slices.length = 0
    this.#dispatch(document, decodeMessage(text, base64) as PageMessage)
  }

  /**
   * Window signals and links need no channel. For the rest, a page without a bridge may use the
   * display capture channel alone, since an undefined permission counts as a refusal.
   */
  #dispatch(document: number, message: PageMessage): void {
    if (message.kind === 'window') this.#options.onSignal(message.state)
    else if (message.kind === 'link') this.#options.onLink(message.url)
    else if (message.channel !== DISPLAY_CAPTURE && this.#options.bridge?.mayUse(message.channel) !== true)
      app.emit('problem', `A page used ${message.channel}, which is not a channel of its window`)
    else if (message.kind === 'invoke') void this.#answer(document, message)
    else pageChannels.post(this.#options.source, message.channel, message.values)
  }

  async #answer(document: number, { id, channel, values }: PageMessage & { kind: 'invoke' }): Promise<void> {
    try {
      // Posting stands inside the try as well, so an error while encoding the value reaches the
      // page as a failure.
      this.#post({ kind: 'answer', id, value: await pageChannels.invoke(this.#options.source, channel, values) }, document)
    } catch (error) {
      this.#post({ kind: 'failure', id, message: `Error invoking remote method '${channel}': ${String(error)}` }, document)
    }
  }

  #post(message: MainMessage, document: number | undefined): void {
    if (document === undefined) return
    // The message travels as an argument, so only the receiver's name, quoted as a string literal,
    // becomes part of the function's source.
    this.#session?.post('Runtime.callFunctionOn', {
      executionContextId: document,
      functionDeclaration: `text => globalThis[${JSON.stringify(RECEIVER)}](text)`,
      arguments: [{ value: encodeMessage(message, base64) }],
      silent: true
    })
  }
}
