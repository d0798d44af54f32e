import { reportEvent } from '#packages/openapi-client/index.ts'
import { GrowingDelay } from '../../../base/time/growing-delay.ts'
import { failureText } from '../../../base/error-reporting/failure-text.ts'
import { wait } from '../../../base/time/wait.ts'

/** While the page puts a long note together nobody can type. Where that is noticed, it then rests so many times as long. */
const NOTICED_MS = 100
const REST_FACTOR = 10
const LONGEST_REST_MS = 5000

/**
 * Writes a note to the device after every change. One write is under way at a time, and all changes made meanwhile share the next.
 * A write that fails is tried again, less and less often.
 */
export class SaveLoop {
  localSaveState: 'saving' | 'saved' | 'failed' = 'saved'
  /** Why the last write failed; it stays until one succeeds. */
  error: string | null = null

  readonly #write: () => Promise<void>
  readonly #onStateChange: () => void
  readonly #retryDelay = new GrowingDelay(1000, 30_000)
  #retryTimer?: ReturnType<typeof setTimeout>
  #saveQueue: Promise<void> | undefined
  #latestSaveSequence = 0
  #latestDurableSequence = 0
  #restsUntil = 0
  #isStopped = false

  /** `write` stores the note as it is at the moment of the call. */
  constructor(write: () => Promise<void>, onStateChange: () => void) {
    this.#write = write
    this.#onStateChange = onStateChange
  }

  get isSaving(): boolean {
    return this.#saveQueue !== undefined
  }

  queue(): void {
    if (this.#isStopped) return
    clearTimeout(this.#retryTimer)
    this.#latestSaveSequence++
    this.localSaveState = 'saving'
    this.#saveQueue ??= this.#run()
    this.#onStateChange()
  }

  /** Fails unless every change made before the call has been written. */
  async whenDurable(): Promise<void> {
    const change = this.#latestSaveSequence
    await this.#saveQueue
    if (this.#latestDurableSequence < change) throw new Error(this.error ?? 'The note is not saved on this device.')
  }

  /**
   * Writes what is owed without waiting for the write under way, whose answer a page that is going would never see. The store keeps
   * the order of writes, so the newer one wins. False when it fails.
   */
  async flush(): Promise<boolean> {
    const change = this.#latestSaveSequence
    if (this.#latestDurableSequence < change && !this.#isStopped) await this.#writeLatest()
    return this.#latestDurableSequence >= change
  }

  /** Starts no further write. */
  stop(): void {
    this.#isStopped = true
    clearTimeout(this.#retryTimer)
  }

  async #run(): Promise<void> {
    let change: number
    do {
      const restMs = this.#restsUntil - Date.now()
      if (restMs > 0) await wait(restMs)
      change = this.#latestSaveSequence
      // A flush may have written it meanwhile.
      if (this.#latestDurableSequence < change && !this.#isStopped) await this.#writeLatest()
    } while (change < this.#latestSaveSequence && !this.#isStopped)
    this.#saveQueue = undefined
  }

  async #writeLatest(): Promise<void> {
    const change = this.#latestSaveSequence
    const startedAt = Date.now()
    try {
      const written = this.#write()
      const blockedMs = Date.now() - startedAt
      await written
      if (blockedMs > NOTICED_MS) this.#restsUntil = Date.now() + Math.min(REST_FACTOR * blockedMs, LONGEST_REST_MS)
    } catch (error) {
      if (change === this.#latestSaveSequence && this.#latestDurableSequence < change) this.#fail(error, Date.now() - startedAt)
      return
    }
    this.#latestDurableSequence = Math.max(this.#latestDurableSequence, change)
    if (change < this.#latestSaveSequence) return
    this.#retryDelay.reset()
    this.localSaveState = 'saved'
    this.error = null
    this.#onStateChange()
  }

  #fail(error: unknown, latencyMs: number): void {
    this.localSaveState = 'failed'
    this.error = failureText(error, 'Could not save this note on this device.')
    clearTimeout(this.#retryTimer)
    if (!this.#isStopped) this.#retryTimer = setTimeout(() => this.queue(), this.#retryDelay.next())
    this.#onStateChange()
    trackNoteDraftSaveOutcome({ outcome: 'failed', latency_ms: latencyMs })
  }
}

function trackNoteDraftSaveOutcome(properties: { outcome: 'failed'; latency_ms: number }): void {
  reportEvent('note_draft', 'save_outcome', properties)
}
