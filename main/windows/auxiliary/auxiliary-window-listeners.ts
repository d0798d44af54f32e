import type { ZodType } from 'zod'
import type { Page } from '#native/shell/page.ts'
import { pageChannels, type MessageSource } from '#native/shell/page-channels.ts'
import type { InvokeAnswer, InvokeChannel, SendChannel } from '#shared/channels/channel-contract.ts'
import { isLiveWindow } from './auxiliary-window.ts'

type Owner = { page: Page; isDestroyed: boolean } | undefined

/**
 * Hears the page of one window, which is looked up as each message arrives. What another page sends, and what does not fit its
 * schema, is dropped without a word.
 */
export class AuxiliaryWindowListeners {
  readonly #getOwner: () => Owner
  readonly #removals: (() => void)[] = []

  constructor(getOwner: () => Owner) {
    this.#getOwner = getOwner
  }

  on(channel: SendChannel, handler: (payload: unknown) => void): this {
    this.#removals.push(pageChannels.on(channel, (source, payload) => this.#isSentByOwningWindow(source) && handler(payload)))
    return this
  }

  onPayload<T>(channel: SendChannel, schema: ZodType<T>, handler: (payload: T) => void): this {
    return this.on(channel, (payload) => {
      const parsed = schema.safeParse(payload)
      if (parsed.success) handler(parsed.data)
    })
  }

  /** Any other page is answered with null. */
  answer<C extends InvokeChannel>(channel: C, handler: () => InvokeAnswer<C>): this {
    pageChannels.handle(channel, (source) => (this.#isSentByOwningWindow(source) ? handler() : null))
    this.#removals.push(() => pageChannels.removeHandler(channel))
    return this
  }

  teardown(): void {
    for (const remove of this.#removals.splice(0)) remove()
  }

  #isSentByOwningWindow({ page }: MessageSource): boolean {
    const owner = this.#getOwner()
    return isLiveWindow(owner) && owner.page === page
  }
}
