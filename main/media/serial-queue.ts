/** Runs one operation after the other, in the order of the calls. A failure reaches only its own caller. */
export class SerialQueue {
  #tail: Promise<unknown> = Promise.resolve()

  run<T>(operation: () => Promise<T> | T): Promise<T> {
    const outcome = this.#tail.then(operation)
    this.#tail = outcome.catch(() => {})
    return outcome
  }
}
