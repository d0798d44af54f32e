import FFT from 'fft.js'
import { BLOCK, powerOf } from './spectrum.ts'

/** So many of the blocks that were played last are compared, 128 ms: in less, one moment of a vowel is like the next. */
export const COMPARED_BLOCKS = 8
const COMPARED = COMPARED_BLOCKS * BLOCK
/** With so many that were heard. A copy can come later by the difference, 128 ms. */
const LENGTH = 4096
/** By what was heard, so much of a copy can be explained. Loudspeakers and a room change a sound by more. */
const COPY = 0.97
/** A copy counts for so many looks, in which the other side may speak as well. */
const LOOKS = 16

const fft = new FFT(LENGTH)

/** Finds out whether users hear themselves: whether the computer plays a clean copy of what the microphone heard just before. */
export class Sidetone {
  readonly #heard = new Float64Array(LENGTH)
  readonly #played = new Float64Array(LENGTH)
  readonly #spectra = [new Float64Array(2 * LENGTH), new Float64Array(2 * LENGTH)] as const
  /** For how many more looks the last copy counts. */
  #looksLeft = 0

  add(heard: Float64Array, played: Float64Array): void {
    this.#heard.copyWithin(0, BLOCK)
    this.#heard.set(heard, LENGTH - BLOCK)
    this.#played.copyWithin(0, BLOCK)
    this.#played.set(played, LENGTH - BLOCK)
  }

  /** Whether there was such a copy lately. */
  get isPlayed(): boolean {
    return this.#looksLeft > 0
  }

  /** Looks at the latest sound. What was played is given so many blocks early. */
  look(earlyBlocks: number): void {
    this.#looksLeft--
    const end = LENGTH - earlyBlocks * BLOCK
    const sound = this.#played.subarray(end - COMPARED, end)
    // The echo of a ring or a chime is like what is played now, too: such a sound repeats itself.
    const isCopy = this.#likeness(sound, this.#heard) > COPY && this.#likeness(sound, this.#played.subarray(0, end - BLOCK)) <= COPY
    if (isCopy) this.#looksLeft = LOOKS
  }

  /** How much of a sound can be explained by the most similar part of an earlier one, from 0 to 1. */
  #likeness(sound: Float64Array, earlier: Float64Array): number {
    const [before, now] = this.#spectra
    const padded = new Float64Array(LENGTH)
    padded.set(earlier)
    fft.realTransform(before, padded)
    padded.fill(0)
    padded.set(sound)
    fft.realTransform(now, padded)
    for (let re = 0, im = 1; re <= LENGTH; re += 2, im += 2) {
      const product = before[re]! * now[re]! + before[im]! * now[im]!
      now[im] = before[im]! * now[re]! - before[re]! * now[im]!
      now[re] = product
    }
    fft.completeSpectrum(now)
    const correlation = before
    fft.inverseTransform(correlation, now)

    let most = 0
    // Silence is like nothing.
    let energy = 1 + COMPARED * powerOf(earlier.subarray(0, COMPARED))
    for (let from = 0; from <= earlier.length - COMPARED; from++) {
      most = Math.max(most, Math.max(0, correlation[2 * from]!) ** 2 / energy)
      energy += (earlier[from + COMPARED] ?? 0) ** 2 - earlier[from]! ** 2
    }
    return most / (1 + COMPARED * powerOf(sound))
  }
}
