import { app } from './app.ts'

/** Where a message came from, judged at the moment it arrived. */
export interface MessageSource {
  /** To be compared with a window's `page`. */
  page: { send(channel: string, ...values: unknown[]): void }
}

export type InvokeHandler = (source: MessageSource, ...values: any[]) => unknown
export type MessageListener = (source: MessageSource, ...values: any[]) => void
export type HandlerWrapper = (channel: string, handler: InvokeHandler) => InvokeHandler

/** The main process's end of all channels: one answering handler for each call, any number of listeners for each message. */
export class PageChannels {
  readonly #handlers = new Map<string, InvokeHandler>()
  readonly #listeners = new Map<string, Set<MessageListener>>()
  #wrap: HandlerWrapper = (_channel, handler) => handler

  /** Passes every handler registered from now on through `wrap`. */
  wrapHandlers(wrap: HandlerWrapper): void {
    this.#wrap = wrap
  }

  handle(channel: string, handler: InvokeHandler): void {
    if (this.#handlers.has(channel)) throw new Error(`${channel} has a handler already`)
    this.#handlers.set(channel, this.#wrap(channel, handler))
  }

  removeHandler(channel: string): void {
    this.#handlers.delete(channel)
  }

  on(channel: string, listener: MessageListener): () => void {
    const listeners = this.#listeners.get(channel) ?? new Set()
    this.#listeners.set(channel, listeners.add(listener))
    return () => void listeners.delete(listener)
  }

  async invoke(source: MessageSource, channel: string, values: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    return await handler(source, ...values)
  }

  post(source: MessageSource, channel: string, values: unknown[]): void {
    for (const listener of [...(this.#listeners.get(channel) ?? [])]) {
      try {
        listener(source, ...values)
      } catch (error) {
        app.emit('problem', `A listener of ${channel} failed`, error)
      }
    }
  }
}

export const pageChannels = new PageChannels()
