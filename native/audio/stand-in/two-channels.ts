const BYTES_PER_SAMPLE = 2
/** The server delivers a few samples at a time; whoever listens gets at least 10 ms. */
const LEAST_SAMPLES = 160

/** Joins two mono streams that run by one clock. Until the later one begins, it counts as silent. */
export class TwoChannels {
  readonly #waiting: [Buffer, Buffer] = [Buffer.alloc(0), Buffer.alloc(0)]
  readonly #hasBegun = [false, false]

  /** Takes a chunk of one stream and answers with the frames that are complete now, which may be none. */
  add(channel: 0 | 1, chunk: Buffer): Buffer {
    const silence = this.#hasBegun[channel] ? 0 : this.#waiting[channel === 0 ? 1 : 0].length - chunk.length
    this.#hasBegun[channel] = true
    this.#waiting[channel] = Buffer.concat([this.#waiting[channel], Buffer.alloc(Math.max(0, silence)), chunk])
    return this.#takeFrames()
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
