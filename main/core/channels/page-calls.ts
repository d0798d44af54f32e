import { pageChannels, type MessageSource } from '#native/shell/page-channels.ts'
import type { InvokeAnswer, InvokeArguments, InvokeChannel, SendArguments, SendChannel } from '#shared/channels/channel-contract.ts'
import { getMainWindow } from '../main-window/current-main-window.ts'

/** Answers a call of the main window's page; a call from any other page fails. */
export function answerMainWindow<C extends InvokeChannel>(
  channel: C,
  handler: (...args: InvokeArguments<C>) => InvokeAnswer<C> | Promise<InvokeAnswer<C>>
): void {
  pageChannels.handle(channel, (source, ...args) => {
    if (!isFromMainWindow(source)) throw new Error('untrusted IPC sender')
    return handler(...(args as InvokeArguments<C>))
  })
}

/** Hears what the main window's page posts, and ignores any other page. Returns what ends the listening. */
export function hearMainWindow<C extends SendChannel>(channel: C, listener: (...args: SendArguments<C>) => void): () => void {
  return pageChannels.on(channel, (source, ...args) => {
    if (isFromMainWindow(source)) listener(...(args as SendArguments<C>))
  })
}

/** The page alone is compared: the shell lets only its own document speak, never a frame inside it. */
export function isFromMainWindow(source: MessageSource): boolean {
  return source.page === getMainWindow()?.page
}
