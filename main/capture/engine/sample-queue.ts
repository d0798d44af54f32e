/** Samples that wait for their turn. A full queue loses its oldest ones. */
export class SampleQueue {
  /** The samples stand in a ring, so that those that wait are never moved. */
  readonly #ring: Int16Array
  #first = 0
  #length = 0

  constructor(capacity: number) {
    this.#ring = new Int16Array(capacity)
  }

  get length(): number {
    return this.#length
  }

  add(samples: Int16Array): void {
    const capacity = this.#ring.length
    const newest = samples.subarray(-capacity)
    this.drop(this.#length + newest.length - capacity)
    const end = (this.#first + this.#length) % capacity
    const beforeWrap = newest.subarray(0, capacity - end)
    this.#ring.set(beforeWrap, end)
    this.#ring.set(newest.subarray(beforeWrap.length))
    this.#length += newest.length
  }

  /** Removes and answers the oldest samples, or all if there are fewer. */
  take(count: number): Int16Array {
    const taken = new Int16Array(Math.min(count, this.#length))
    const beforeWrap = this.#ring.subarray(this.#first, this.#first + taken.length)
    taken.set(beforeWrap)
    taken.set(this.#ring.subarray(0, taken.length - beforeWrap.length), beforeWrap.length)
    this.drop(taken.length)
    return taken
  }

  /** Removes the oldest samples, or all if there are fewer. */
  drop(count: number): void {
    const dropped = Math.max(0, Math.min(count, this.#length))
    this.#first = (this.#first + dropped) % this.#ring.length
    this.#length -= dropped
  }
}
