import type { LocalMessage, MessagesReader } from '#native/messages/messages-reader.ts'
import { handleFromChatId, isSamePerson } from '#shared/texts/handles.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'
import { closeReader, openReader } from '../messages/open-reader.ts'
import { checkPhotonReadiness } from '../messages/photon-readiness.ts'
import { toSourceMessage, type SourceMessage } from '../requests/wire-message.ts'

const BATCH_SIZE = 50

const log = logger.child({ service: 'HistoryMessageReader' })

class MessageSourceUnavailableError extends Error {
  override name = 'MessageSourceUnavailableError'
  constructor(reason: string, cause?: unknown) {
    super(`Local message source unavailable: ${reason}`, { cause })
  }
}

interface Conversation {
  chatId: string
  rangeStart: string | null
  counterpartyHandle: string
}

/** Reads a conversation in batches, newest first. A message that arrives meanwhile makes a row come twice, but none is skipped. */
export class PhotonMessageBatchSource {
  readonly #conversation: Conversation
  #reader: Promise<MessagesReader> | undefined
  #rowsRead = 0
  #isCancelled = false

  constructor(conversation: Conversation) {
    this.#conversation = conversation
  }

  /** Null at the end of the conversation, and once cancelled. */
  async nextBatch(): Promise<SourceMessage[] | null> {
    if (this.#isCancelled) return null
    const reader = await (this.#reader ??= openWhenReady())
    if (this.#isCancelled) return null
    const rows = await this.#readRows(reader)
    if (rows.length === 0) return null
    if (this.#rowsRead === 0 && !isChatWithHandle(this.#conversation, rows)) throw new MessageSourceUnavailableError('chat-mismatch')
    this.#rowsRead += rows.length
    return rows.map((row) => toSourceMessage(row, row.handle || this.#conversation.counterpartyHandle))
  }

  cancel(): void {
    this.#isCancelled = true
  }

  /** Closes the reader, also one that is still being opened. */
  async dispose(): Promise<void> {
    const opening = this.#reader
    this.#reader = undefined
    this.cancel()
    const reader = await opening?.catch(() => undefined)
    if (reader) await closeReader(reader, log, 'History message reader')
  }

  async #readRows(reader: MessagesReader): Promise<LocalMessage[]> {
    const { chatId, rangeStart } = this.#conversation
    const since = rangeStart ? new Date(rangeStart) : undefined
    try {
      return await reader.getMessages({ chatId, limit: BATCH_SIZE, offset: this.#rowsRead, since, excludeReactions: true })
    } catch (error) {
      if (this.#isCancelled) return []
      log.warn('Photon message batch read failed: %s', errorName(error))
      throw new MessageSourceUnavailableError('query-failed', error)
    }
  }
}

/**
 * The backend judges the handle and never learns the chat, so only this Mac can tell that they belong together. The other person
 * of a one-to-one chat may also write from another handle than the one in its id.
 */
function isChatWithHandle({ chatId, counterpartyHandle }: Conversation, newestRows: LocalMessage[]): boolean {
  const named = handleFromChatId(chatId)
  return named !== null && [named, ...newestRows.map((row) => row.handle)].some((one) => one && isSamePerson(one, counterpartyHandle))
}

async function openWhenReady(): Promise<MessagesReader> {
  const { state } = await checkPhotonReadiness()
  if (state !== 'ready') throw new MessageSourceUnavailableError(state)
  try {
    return await openReader()
  } catch (error) {
    log.warn('Photon SDK construction failed: %s', errorName(error))
    throw new MessageSourceUnavailableError('initialization-error', error)
  }
}
