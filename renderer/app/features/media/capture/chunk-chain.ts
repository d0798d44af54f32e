const MAX_PENDING_BYTES = 32 * 1024 * 1024

/** Hands encoded video to the main process, a chunk at a time and in order. After a lost chunk none are sent: that would leave a hole. */
export class ChunkChain {
  /** Settles when all that was appended so far is dealt with. */
  appendTask = Promise.resolve()
  hasFailed = false

  readonly #send: (bytes: Uint8Array) => Promise<void>
  readonly #onBroken: (reason: 'queue-overflow' | 'write-error') => void
  #pendingBytes = 0
  #hasOverflowed = false
  #isClosed = false

  constructor(send: (bytes: Uint8Array) => Promise<void>, onBroken: (reason: 'queue-overflow' | 'write-error') => void) {
    this.#send = send
    this.#onBroken = onBroken
  }

  append(chunk: Blob): void {
    if (this.#isClosed || this.#hasOverflowed) return
    if (this.#pendingBytes + chunk.size > MAX_PENDING_BYTES) {
      this.#hasOverflowed = true
      return this.#onBroken('queue-overflow')
    }
    this.#pendingBytes += chunk.size
    this.appendTask = this.appendTask.then(() => this.#write(chunk))
  }

  /** Sends nothing more, not even what is waiting. */
  close(): void {
    this.#isClosed = true
  }

  async #write(chunk: Blob): Promise<void> {
    try {
      const bytes = new Uint8Array(await chunk.arrayBuffer())
      if (!this.#isClosed) await this.#send(bytes)
    } catch {
      if (this.#isClosed) return
      this.hasFailed = this.#isClosed = true
      this.#onBroken('write-error')
    } finally {
      this.#pendingBytes -= chunk.size
    }
  }
}
