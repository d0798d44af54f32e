import type { MessagesReader } from '#native/messages/messages-reader.ts'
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
    const { chatId, rangeStart, counterpartyHandle } = this.#conversation
    try {
      const since = rangeStart ? new Date(rangeStart) : undefined
      const rows = await reader.getMessages({ chatId, limit: BATCH_SIZE, offset: this.#rowsRead, since, excludeReactions: true })
      this.#rowsRead += rows.length
      return rows.length === 0 ? null : rows.map((row) => toSourceMessage(row, row.handle || counterpartyHandle))
    } catch (error) {
      if (this.#isCancelled) return null
      log.warn('Photon message batch read failed: %s', errorName(error))
      throw new MessageSourceUnavailableError('query-failed', error)
    }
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
