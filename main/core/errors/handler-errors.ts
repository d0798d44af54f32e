import { captureException } from './error-reporting.ts'

type Handler = (...args: any[]) => unknown

/** Wraps the handler of a channel so that what it throws is reported before the page gets to know. */
export function reportHandlerErrors(channel: string, handler: Handler): Handler {
  return async (...args) => {
    try {
      return await handler(...args)
    } catch (error) {
      captureException(error, { tags: { ipc_channel: channel } })
      throw error
    }
  }
}

/** Has every handler registered from now on report its errors. */
export function installIpcErrorReporting(channels: { wrapHandlers(wrap: typeof reportHandlerErrors): void }): void {
  channels.wrapHandlers(reportHandlerErrors)
}
