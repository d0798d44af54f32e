import type { MessagesReader } from '#native/messages/messages-reader.ts'
import { errorName } from '../../core/errors/error-name.ts'
import type { Logger } from '../../core/log/logger.ts'

/** The reader brings a database engine along, so it is loaded only on a Mac and only when it is needed. */
export function loadMessagesReader() {
  return import('#native/messages/messages-reader.ts')
}

export async function openReader(): Promise<MessagesReader> {
  const { MessagesReader, getDefaultDatabasePath } = await loadMessagesReader()
  return await MessagesReader.open(getDefaultDatabasePath())
}

/** A close that fails takes nothing from what was read. `user` begins its line in the log. */
export async function closeReader(reader: MessagesReader, log: Logger, user: string): Promise<void> {
  try {
    await reader.close()
  } catch (error) {
    log.warn(`${user} SDK teardown failed: %s`, errorName(error))
  }
}
