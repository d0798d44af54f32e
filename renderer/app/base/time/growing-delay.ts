/** The pause after so many tries of something that keeps failing: each twice as long as the last, up to a limit. */
export function growingDelay(triesBefore: number, firstMs = 1000, longestMs = 60_000): number {
  return Math.min(firstMs * 2 ** triesBefore, longestMs)
}

/** Counts the tries, and gives the pause before the next. */
export class GrowingDelay {
  readonly #limits: [firstMs?: number, longestMs?: number]
  #tries = 0

  constructor(...limits: [firstMs?: number, longestMs?: number]) {
    this.#limits = limits
  }

  next(): number {
    return growingDelay(this.#tries++, ...this.#limits)
  }

  /** After a success, the next failure begins with the shortest pause again. */
  reset(): void {
    this.#tries = 0
  }
}
