/** Runs saves one at a time, in the order in which they were asked for, whatever became of the one before. */
export class SerialAttachQueue {
  #tail: Promise<unknown> = Promise.resolve()
  #depth = 0

  /** How many tasks wait or run. */
  get depth(): number {
    return this.#depth
  }

  runExclusively<Result>(task: () => Promise<Result>): Promise<Result> {
    this.#depth++
    const result = this.#tail.then(task).finally(() => this.#depth--)
    this.#tail = result.catch(() => undefined)
    return result
  }
}
