import { BLOCK, FRAME, newSpectrum, BINS, powerAt, powerOf, type Spectrum, toFrame, toSpectrum } from './spectrum.ts'

/** The echo path is followed for so many blocks: 320 ms, of which a Bluetooth speaker takes up to 190. */
const PARTS = 20
/** The latest blocks that are kept. */
export const KEPT = 32

/** The variance of each part before anything is known of it. With more, the user's own first sentence suffers. */
const FIRST_VARIANCE = 0.003
/** Of what a part was found to carry, so much may change at any time. */
const LASTING_VARIANCE = 0.04
/** So much of the whole path may move to any part: a busy machine loses a moment of sound, or another device plays. */
const MAY_MOVE = 0.02
/** How much of the last blocks' rest is expected in the next one. After the user has spoken, the path is estimated anew soon. */
const MEMORY = 0.9
/** Of the rest, so many frequency bins to either side are judged together. */
const NEIGHBOURS = 2
/** The filter adapts to each block so many times: after once, the other side's first words would stay. */
const ROUNDS = 2
/** Once is enough for a block of which less than this was left, in power. */
const WELL_KNOWN = 0.1

/** Estimates the echo path: how the microphone hears what the computer plays. */
export class EchoPath {
  /** The spectra of what was played, each of a block and the one before it, and their power. */
  readonly #played = Array.from({ length: KEPT }, newSpectrum)
  readonly #power = Array.from({ length: KEPT }, () => new Float64Array(BINS))
  readonly #parts = Array.from({ length: PARTS }, newSpectrum)
  readonly #variances = Array.from({ length: PARTS }, () => new Float64Array(BINS))
  /** How strong everything else is that the microphone hears: what is left of the last blocks. */
  readonly #others = new Float64Array(BINS)

  readonly #frame = new Float64Array(FRAME)
  readonly #lastPlayed = new Float64Array(BLOCK)
  readonly #echo = newSpectrum()
  readonly #rest = newSpectrum()
  readonly #expected = new Float64Array(BINS)
  readonly #mayMove = new Float64Array(BINS)
  #partInTurn = 0

  constructor() {
    this.makeUncertain()
  }

  /** Makes the path as uncertain as at first, since another device may play next. */
  makeUncertain(): void {
    for (const variance of this.#variances) variance.fill(FIRST_VARIANCE)
  }

  /** Takes what is played in the block of this number. */
  play(block: number, played: Float64Array): void {
    const index = block % KEPT
    this.#frame.set(this.#lastPlayed)
    this.#frame.set(played, BLOCK)
    this.#lastPlayed.set(played)
    toSpectrum(this.#frame, this.#played[index]!)
    for (let bin = 0; bin < BINS; bin++) this.#power[index]![bin] = powerAt(this.#played[index]!, bin)
  }

  /** Writes down what is left of a block of the microphone without its echo, as far as the path is known by now. */
  subtract(block: number, heard: Float64Array, into: Float64Array): void {
    const echo = this.#echo.fill(0)
    for (const [index, part] of this.#parts.entries()) {
      const played = this.#played[(block - index + KEPT) % KEPT]!
      for (let re = 0, im = 1; re < 2 * BINS; re += 2, im += 2) {
        echo[re]! += played[re]! * part[re]! - played[im]! * part[im]!
        echo[im]! += played[re]! * part[im]! + played[im]! * part[re]!
      }
    }
    toFrame(echo, this.#frame)
    for (let i = 0; i < BLOCK; i++) into[i] = heard[i]! - this.#frame[BLOCK + i]!
  }

  learn(block: number, heard: Float64Array): void {
    for (let round = 0; round < ROUNDS; round++) {
      this.subtract(block, heard, this.#frame.subarray(BLOCK))
      const isWellKnown = powerOf(this.#frame.subarray(BLOCK)) < WELL_KNOWN * powerOf(heard)
      this.#frame.fill(0, 0, BLOCK)
      toSpectrum(this.#frame, this.#rest)
      if (round === 0) this.#rememberRest()
      this.#expect(block)
      for (const [index, part] of this.#parts.entries()) this.#correct(part, this.#variances[index]!, (block - index + KEPT) % KEPT)
      if (round === 0) this.#renewVariances()
      for (let i = 0; i < 2; i++) this.#keepToLength(this.#parts[this.#partInTurn++ % PARTS]!)
      if (isWellKnown) return
    }
  }

  #rememberRest(): void {
    for (let bin = 0; bin < BINS; bin++) {
      const [from, to] = [Math.max(0, bin - NEIGHBOURS), Math.min(BINS, bin + NEIGHBOURS + 1)]
      let rest = 0
      for (let near = from; near < to; near++) rest += powerAt(this.#rest, near) / (to - from)
      this.#others[bin] = MEMORY * this.#others[bin]! + (1 - MEMORY) * rest
    }
  }

  /** How strong a rest the variances and the other sounds explain. */
  #expect(block: number): void {
    const expected = this.#expected.fill(0)
    for (const [index, variance] of this.#variances.entries()) {
      const power = this.#power[(block - index + KEPT) % KEPT]!
      for (let bin = 0; bin < BINS; bin++) expected[bin]! += variance[bin]! * power[bin]!
    }
    for (let bin = 0; bin < BINS; bin++) expected[bin]! += this.#others[bin]! + 1e-3
  }

  /** Corrects a part by the rest, the more the less is known of it. This is a Kalman filter for each frequency bin. */
  #correct(part: Spectrum, variance: Float64Array, index: number): void {
    const [played, power, rest, expected] = [this.#played[index]!, this.#power[index]!, this.#rest, this.#expected]
    for (let bin = 0, re = 0, im = 1; bin < BINS; bin++, re += 2, im += 2) {
      const gain = variance[bin]! / expected[bin]!
      part[re]! += gain * (played[re]! * rest[re]! + played[im]! * rest[im]!)
      part[im]! += gain * (played[re]! * rest[im]! - played[im]! * rest[re]!)
      variance[bin]! *= 1 - (gain * power[bin]!) / 2
    }
  }

  /** Whatever is known can change, most of all where the path carries much. */
  #renewVariances(): void {
    const mayMove = this.#mayMove.fill(0)
    for (const part of this.#parts) {
      for (let bin = 0; bin < BINS; bin++) mayMove[bin]! += MAY_MOVE * powerAt(part, bin)
    }
    for (const [index, part] of this.#parts.entries()) {
      const variance = this.#variances[index]!
      for (let bin = 0; bin < BINS; bin++) {
        variance[bin] = (1 - LASTING_VARIANCE / 2) * variance[bin]! + LASTING_VARIANCE * (powerAt(part, bin) + mayMove[bin]!)
      }
    }
  }

  /** A part is one block long. What was learnt beyond that belongs to its neighbours. */
  #keepToLength(part: Spectrum): void {
    toFrame(part, this.#frame)
    this.#frame.fill(0, BLOCK)
    toSpectrum(this.#frame, part)
  }
}
