import { BYTES_PER_SAMPLE, bytesOf, samplesOf, toSample } from '../core/sound/pcm16.ts'

/** Brings one mono stream to another sample rate, chunk by chunk, by drawing straight lines between its samples. */
export class LinearPcm16Resampler {
  readonly sourceRate: number
  readonly targetRate: number
  readonly #ratio: number
  /** Where the next output sample falls, counted from the first sample of the next chunk. */
  #position = 0

  constructor(sourceRate: number, targetRate: number) {
    if (!(sourceRate > 0 && targetRate > 0)) {
      throw new Error(`LinearPcm16Resampler: sample rates must be positive (got ${sourceRate} -> ${targetRate})`)
    }
    this.sourceRate = sourceRate
    this.targetRate = targetRate
    this.#ratio = sourceRate / targetRate
  }

  get isIdentity(): boolean {
    return this.#ratio === 1
  }

  process(chunk: Buffer): Buffer {
    if (this.isIdentity || chunk.length < BYTES_PER_SAMPLE) return chunk
    const input = samplesOf(chunk)
    const output = new Int16Array(Math.max(0, Math.ceil((input.length - this.#position) / this.#ratio) + 1))
    let position = this.#position
    let count = 0
    for (; position < input.length; position += this.#ratio) {
      const index = Math.floor(position)
      const sample = input[index]!
      // The next chunk is not here yet, so the last sample is held.
      const next = input[index + 1] ?? sample
      output[count++] = toSample(sample + (next - sample) * (position - index))
    }
    this.#position = position - input.length
    return bytesOf(output.subarray(0, count))
  }
}
