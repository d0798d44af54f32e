const BYTES_PER_SAMPLE = 2

/** Programs write bytes, not samples: this holds back a byte that came without the other half of its sample. */
export class WholeSamples {
  #rest: Buffer = Buffer.alloc(0)

  /** What can be used of the sound so far; it may be nothing yet. */
  take(chunk: Buffer): Buffer {
    const bytes = this.#rest.length > 0 ? Buffer.concat([this.#rest, chunk]) : chunk
    const end = bytes.length - (bytes.length % BYTES_PER_SAMPLE)
    this.#rest = Buffer.from(bytes.subarray(end))
    return bytes.subarray(0, end)
  }
}
