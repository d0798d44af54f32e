/** The pauses between tries of something that keeps failing: each twice as long as the last, up to a limit. */
export class GrowingDelay {
  readonly #firstMs: number
  readonly #longestMs: number
  #tries = 0

  constructor(firstMs = 1000, longestMs = 60_000) {
    this.#firstMs = firstMs
    this.#longestMs = longestMs
  }

  next(): number {
    return Math.min(this.#firstMs * 2 ** this.#tries++, this.#longestMs)
  }

  /** After a success, the next failure begins with the shortest pause again. */
  reset(): void {
    this.#tries = 0
  }
}
