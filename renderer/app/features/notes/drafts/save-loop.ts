import { reportEvent } from '#packages/openapi-client/index.ts'
import { GrowingDelay } from '../../../base/time/growing-delay.ts'
import { failureText } from '../failure-text.ts'

/**
 * Writes a note to the device after every change. One write is under way at a time, and all changes made meanwhile share the next.
 * A write that fails is tried again, less and less often.
 */
export class SaveLoop {
  state: 'saving' | 'saved' | 'failed' = 'saved'
  /** Why the last write failed; it stays until one succeeds. */
  error: string | null = null

  readonly #write: () => Promise<void>
  readonly #onStateChange: () => void
  readonly #retryDelay = new GrowingDelay(1000, 30_000)
  #retryTimer?: ReturnType<typeof setTimeout>
  #running: Promise<void> | undefined
  #latestChange = 0
  #latestWritten = 0
  #isStopped = false

  /** `write` stores the note as it is at the moment of the call. */
  constructor(write: () => Promise<void>, onStateChange: () => void) {
    this.#write = write
    this.#onStateChange = onStateChange
  }

  get isRunning(): boolean {
    return this.#running !== undefined
  }

  queue(): void {
    if (this.#isStopped) return
    clearTimeout(this.#retryTimer)
    this.#latestChange++
    this.state = 'saving'
    this.#running ??= this.#run()
    this.#onStateChange()
  }

  async whenSettled(): Promise<void> {
    await this.#running
  }

  /** Fails unless every change made before the call has been written. */
  async whenDurable(): Promise<void> {
    const change = this.#latestChange
    await this.#running
    if (this.#latestWritten < change) throw new Error(this.error ?? 'The note is not saved on this device.')
  }

  /**
   * Writes what is owed without waiting for the write under way, whose answer a page that is going would never see. The store keeps
   * the order of writes, so the newer one wins. False when it fails.
   */
  async flush(): Promise<boolean> {
    const change = this.#latestChange
    if (this.#latestWritten < change && !this.#isStopped) await this.#writeLatest()
    return this.#latestWritten >= change
  }

  /** Starts no further write. */
  stop(): void {
    this.#isStopped = true
    clearTimeout(this.#retryTimer)
  }

  async #run(): Promise<void> {
    let change: number
    do {
      change = this.#latestChange
      await this.#writeLatest()
    } while (change < this.#latestChange && !this.#isStopped)
    this.#running = undefined
  }

  async #writeLatest(): Promise<void> {
    const change = this.#latestChange
    const startedAt = Date.now()
    try {
      await this.#write()
    } catch (error) {
      if (change === this.#latestChange && this.#latestWritten < change) this.#fail(error, Date.now() - startedAt)
      return
    }
    this.#latestWritten = Math.max(this.#latestWritten, change)
    if (change < this.#latestChange) return
    this.#retryDelay.reset()
    this.state = 'saved'
    this.error = null
    this.#onStateChange()
  }

  #fail(error: unknown, latencyMs: number): void {
    this.state = 'failed'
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
