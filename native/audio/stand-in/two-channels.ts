const BYTES_PER_SAMPLE = 2
/** The server delivers a few samples at a time; whoever listens gets at least 10 ms. */
const LEAST_SAMPLES = 160

/** Joins two mono streams that run by one clock. What the first of them delivers before the other begins is left out. */
export class TwoChannels {
  readonly #waiting: [Buffer, Buffer] = [Buffer.alloc(0), Buffer.alloc(0)]
  readonly #hasBegun = [false, false]

  /** Takes a chunk of one stream and answers with the frames that are complete now, which may be none. */
  add(channel: 0 | 1, chunk: Buffer): Buffer {
    const isFirst = !this.#hasBegun[channel]
    this.#hasBegun[channel] = true
    this.#waiting[channel] = Buffer.concat([this.#waiting[channel], chunk])
    if (isFirst) this.#keepNewest(channel === 0 ? 1 : 0, chunk.length)
    return this.#takeFrames()
  }

  #keepNewest(channel: 0 | 1, length: number): void {
    const waiting = this.#waiting[channel]
    this.#waiting[channel] = waiting.subarray(Math.max(0, waiting.length - length))
  }

  #takeFrames(): Buffer {
    const [first, second] = this.#waiting
    const count = Math.min(first.length, second.length) >> 1
    if (count < LEAST_SAMPLES) return Buffer.alloc(0)
    const frames = Buffer.alloc(2 * BYTES_PER_SAMPLE * count)
    for (let i = 0; i < count; i++) {
      frames.writeInt16LE(first.readInt16LE(2 * i), 4 * i)
      frames.writeInt16LE(second.readInt16LE(2 * i), 4 * i + 2)
    }
    this.#waiting[0] = first.subarray(2 * count)
    this.#waiting[1] = second.subarray(2 * count)
    return frames
  }
}
