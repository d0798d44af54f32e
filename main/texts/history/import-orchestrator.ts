import type { HistoryImportRecord, HistoryImportSessionState } from '#shared/texts/history-import.ts'
import { messageOf } from '../../core/errors/message-of.ts'
import type { Lease } from '../connection/epoch.ts'
import { HistoryImportApiError, isCutOff } from '../requests/api-errors.ts'
import type { SourceMessage } from '../requests/wire-message.ts'
import type { BatchAnswer, CreateImportArguments, HttpHistoryImportSessionClient, ImportAddress } from './history-import-client.ts'
import type { PhotonMessageBatchSource } from './message-batch-source.ts'

export type ImportClient = Omit<HttpHistoryImportSessionClient, 'listHistoryImports'>
type BatchSource = Pick<PhotonMessageBatchSource, 'nextBatch'>

interface ImportEvents {
  onStateChange?: (state: HistoryImportSessionState) => void
  onResults?: (results: BatchAnswer['results']) => void
  /** The generation of a lease that was renewed since the start. */
  getLeaseGeneration?: () => number | null
}

/** Drives one import from its creation to its one end, a batch at a time. Its failures become the state "failed". */
export class ImportOrchestrator {
  readonly #client: ImportClient
  readonly #source: BatchSource
  readonly #events: ImportEvents
  #state: HistoryImportSessionState = { status: 'idle' }
  #address: ImportAddress | undefined
  #leaseGeneration = 0
  #batchSequence = 0
  #counts = { accepted: 0, rejected: 0 }
  #isPausing = false
  readonly #cancellation = new AbortController()

  constructor(client: ImportClient, source: BatchSource, events: ImportEvents = {}) {
    this.#client = client
    this.#source = source
    this.#events = events
  }

  getState(): HistoryImportSessionState {
    return this.#state
  }

  /** Settles when the import has ended or paused. An import that the backend still has active goes on with its sequence. */
  async start(create: CreateImportArguments): Promise<void> {
    if (this.#state.status !== 'idle') throw new Error(`cannot start from ${this.#state.status}`)
    this.#leaseGeneration = create.leaseGeneration
    this.#publish({ status: 'starting' })
    try {
      const { historyImport } = await this.#client.createHistoryImport(create)
      this.#address = { connectionId: create.connectionId, importId: historyImport.id }
      this.#takeProgress(historyImport)
    } catch (error) {
      return this.#fail(error)
    }
    await (this.#cancellation.signal.aborted ? this.#cancelOnServer(this.#address) : this.#upload(this.#address))
  }

  async resume({ connectionId, importId, leaseGeneration }: ImportAddress & Lease): Promise<void> {
    if (this.#state.status !== 'paused') throw new Error(`cannot resume from ${this.#state.status}`)
    this.#address = { connectionId, importId }
    this.#leaseGeneration = leaseGeneration
    this.#isPausing = false
    try {
      this.#takeProgress(await this.#client.resumeHistoryImport(this.#address, leaseGeneration))
    } catch (error) {
      return this.#cancellation.signal.aborted ? undefined : this.#fail(error)
    }
    if (!this.#cancellation.signal.aborted) await this.#upload(this.#address)
  }

  /** Stops after the batch that is on its way. */
  pause(): void {
    if (this.#state.status === 'uploading') this.#isPausing = true
  }

  /** Ends the import at the backend too, also one that was cut off there and is to have another attempt. */
  async cancel(): Promise<void> {
    const isCutOff = this.#state.status === 'failed' && this.#state.isCutOff
    if (!isCutOff && !['starting', 'uploading', 'paused'].includes(this.#state.status)) return
    this.#cancellation.abort()
    // While the import is being created, the start cancels it as soon as it exists.
    if (this.#address) await this.#cancelOnServer(this.#address)
  }

  /** Once a cancel is asked for, the end is the cancel's to tell, whatever comes back here. */
  async #upload(address: ImportAddress): Promise<void> {
    const { signal } = this.#cancellation
    try {
      let state = this.#progress('uploading', address)
      while (state.status === 'uploading') {
        this.#publish(state)
        state = await this.#pump(address, signal)
        signal.throwIfAborted()
      }
      this.#publish(state)
    } catch (error) {
      if (!signal.aborted) this.#fail(error)
    }
  }

  /** Sends the next batch, and answers the state that follows. */
  async #pump(address: ImportAddress, signal: AbortSignal): Promise<HistoryImportSessionState> {
    const { importId } = address
    const messages = await this.#source.nextBatch()
    signal.throwIfAborted()
    if (!messages?.length) {
      this.#takeProgress(await this.#client.completeHistoryImport(address))
      return { status: 'completed', importId, ...this.#counts }
    }
    const { historyImport, results } = await this.#submit(address, messages, signal)
    signal.throwIfAborted()
    this.#takeProgress(historyImport)
    this.#events.onResults?.(results)
    const { status } = historyImport
    if (status === 'completed' || status === 'cancelled') return { status, importId, ...this.#counts }
    if (status !== 'active') throw new Error(`history import ${status}`)
    return this.#progress(this.#isPausing ? 'paused' : 'uploading', address)
  }

  /** When the policy has changed meanwhile, the import is resumed under the new one, once a batch. That may be its end. */
  async #submit(address: ImportAddress, messages: SourceMessage[], signal: AbortSignal): Promise<BatchAnswer> {
    const leaseGeneration = () => this.#events.getLeaseGeneration?.() ?? this.#leaseGeneration
    const send = () =>
      this.#client.submitBatch(address, { batchSequence: this.#batchSequence + 1, leaseGeneration: leaseGeneration(), messages, signal })
    try {
      return await send()
    } catch (error) {
      signal.throwIfAborted()
      if (!(error instanceof HistoryImportApiError && error.code === 'policy_stale')) throw error
      const historyImport = await this.#client.resumeHistoryImport(address, leaseGeneration())
      if (historyImport.status !== 'active') return { historyImport, progressRecorded: false, results: [] }
      this.#batchSequence = historyImport.lastBatchSequence
      signal.throwIfAborted()
      return await send()
    }
  }

  async #cancelOnServer(address: ImportAddress): Promise<void> {
    const { importId } = address
    this.#publish({ status: 'cancelling', importId })
    try {
      // The batch that was on its way may have arrived.
      this.#takeProgress(await this.#client.cancelHistoryImport(address))
    } catch (error) {
      return this.#fail(error)
    }
    this.#publish({ status: 'cancelled', importId, ...this.#counts })
  }

  #takeProgress({ lastBatchSequence, acceptedCount, rejectedCount }: HistoryImportRecord): void {
    this.#batchSequence = lastBatchSequence
    this.#counts = { accepted: acceptedCount, rejected: rejectedCount }
  }

  #progress(status: 'uploading' | 'paused', { importId }: ImportAddress): HistoryImportSessionState {
    return { status, importId, batchSequence: this.#batchSequence, ...this.#counts }
  }

  #fail(error: unknown): void {
    this.#publish({
      status: 'failed',
      importId: this.#address?.importId ?? null,
      error: messageOf(error, String(error)),
      isCutOff: isCutOff(error)
    })
  }

  #publish(state: HistoryImportSessionState): void {
    this.#state = state
    this.#events.onStateChange?.(state)
  }
}
