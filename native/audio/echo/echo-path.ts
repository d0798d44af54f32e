import { BLOCK, FRAME, newSpectrum, PITCHES, powerAt, type Spectrum, toFrame, toSpectrum } from './spectrum.ts'

/** The way from the loudspeakers to the microphone is followed for so many blocks: 320 ms, of which a Bluetooth speaker takes up to 190. */
const PARTS = 20
/** The latest blocks that are kept. */
export const KEPT = 32

/** What the way may carry before anything is known of it, as power, in its first part. With more, the user's own first sentence suffers. */
const FIRST_DOUBT = 0.006
/** The later a part, the less it carries. */
const FADING = 0.9
/** Of what a part was found to carry, so much may change at any time. */
const LASTING_DOUBT = 0.04
/** So much of the whole way may move to any part: a busy machine loses a moment of sound, or another device plays. */
const MAY_MOVE = 0.01
/** After a headset, loudspeakers can play: the doubt of a part never falls below so much of the first. */
const LEAST_DOUBT = 0.05
/** How much of the last blocks' other sounds is expected in the next one. After the user has spoken, the way is learnt again soon. */
const MEMORY = 0.95
const FADING_MEMORY = 0.9
/** For so many blocks, about the first sentence, neither holds: whoever speaks meanwhile would be taken for a new way. */
const FIRST_BLOCKS = 200
/** Pitches to either side that are judged together. */
const NEIGHBOURS = 2
const WIDE_NEIGHBOURS = 8
/** Each block is learnt so many times: after once, the other side's first words would stay. */
const ROUNDS = 2

/** Learns how the microphone hears what the computer plays, and foretells it. */
export class EchoPath {
  /** The spectra of what was played, each of a block and the one before it, and their power. */
  readonly #played = Array.from({ length: KEPT }, newSpectrum)
  readonly #power = Array.from({ length: KEPT }, () => new Float64Array(PITCHES))
  readonly #parts = Array.from({ length: PARTS }, newSpectrum)
  readonly #doubts = Array.from({ length: PARTS }, () => new Float64Array(PITCHES))
  /** How strong everything else is that the microphone hears. */
  readonly #others = new Float64Array(PITCHES)

  readonly #frame = new Float64Array(FRAME)
  readonly #lastPlayed = new Float64Array(BLOCK)
  readonly #echo = newSpectrum()
  readonly #rest = newSpectrum()
  readonly #expected = new Float64Array(PITCHES)
  readonly #sums = new Float64Array(PITCHES + 1)
  readonly #mayMove = new Float64Array(PITCHES)
  #partInTurn = 0
  #learntBlocks = 0

  constructor() {
    for (const [index, doubt] of this.#doubts.entries()) doubt.fill(firstDoubt(index))
  }

  get #isKnown(): boolean {
    return this.#learntBlocks > FIRST_BLOCKS
  }

  /** Takes what is played in the block of this number. */
  play(block: number, played: Float64Array): void {
    const index = block % KEPT
    this.#frame.set(this.#lastPlayed)
    this.#frame.set(played, BLOCK)
    this.#lastPlayed.set(played)
    toSpectrum(this.#frame, this.#played[index]!)
    for (let pitch = 0; pitch < PITCHES; pitch++) this.#power[index]![pitch] = powerAt(this.#played[index]!, pitch)
  }

  /** Writes down what is left of a block of the microphone without its echo, as far as the way is known by now. */
  subtract(block: number, heard: Float64Array, into: Float64Array): void {
    const echo = this.#echo.fill(0)
    for (const [index, part] of this.#parts.entries()) {
      const played = this.#played[(block - index + KEPT) % KEPT]!
      for (let re = 0, im = 1; re < 2 * PITCHES; re += 2, im += 2) {
        echo[re]! += played[re]! * part[re]! - played[im]! * part[im]!
        echo[im]! += played[re]! * part[im]! + played[im]! * part[re]!
      }
    }
    toFrame(echo, this.#frame)
    for (let i = 0; i < BLOCK; i++) into[i] = heard[i]! - this.#frame[BLOCK + i]!
  }

  learn(block: number, heard: Float64Array): void {
    this.#learntBlocks++
    for (let round = 0; round < ROUNDS; round++) {
      this.subtract(block, heard, this.#frame.subarray(BLOCK))
      this.#frame.fill(0, 0, BLOCK)
      toSpectrum(this.#frame, this.#rest)
      this.#expect(block, round === 0)
      for (const [index, part] of this.#parts.entries()) this.#correct(part, this.#doubts[index]!, (block - index + KEPT) % KEPT)
      if (round === 0) this.#renewDoubts()
      for (let i = 0; i < 2; i++) this.#keepToLength(this.#parts[this.#partInTurn++ % PARTS]!)
    }
  }

  /** How strong a rest our doubts and the other sounds explain. */
  #expect(block: number, isNew: boolean): void {
    const expected = this.#expected.fill(0)
    for (const [index, doubt] of this.#doubts.entries()) {
      const power = this.#power[(block - index + KEPT) % KEPT]!
      for (let pitch = 0; pitch < PITCHES; pitch++) expected[pitch]! += doubt[pitch]! * power[pitch]!
    }
    if (isNew) {
      for (let pitch = 0; pitch < PITCHES; pitch++) {
        let [rest, doubted] = [0, 0]
        const [from, to] = [Math.max(0, pitch - NEIGHBOURS), Math.min(PITCHES, pitch + NEIGHBOURS + 1)]
        for (let near = from; near < to; near++) {
          rest += powerAt(this.#rest, near)
          doubted += expected[near]! / 2
        }
        const other = Math.max(rest / 20, rest - doubted) / (to - from)
        const memory = this.#isKnown && other < this.#others[pitch]! ? FADING_MEMORY : MEMORY
        this.#others[pitch] = this.#learntBlocks === 1 ? other : memory * this.#others[pitch]! + (1 - memory) * other
      }
    }
    for (let pitch = 0; pitch < PITCHES; pitch++) expected[pitch]! += 2 * this.#others[pitch]! + 1e-3
  }

  /** Corrects a part by the rest, the more the less is known of it. This is a Kalman filter for each pitch. */
  #correct(part: Spectrum, doubt: Float64Array, index: number): void {
    const [played, power, rest, expected] = [this.#played[index]!, this.#power[index]!, this.#rest, this.#expected]
    for (let pitch = 0, re = 0, im = 1; pitch < PITCHES; pitch++, re += 2, im += 2) {
      const gain = doubt[pitch]! / expected[pitch]!
      part[re]! += gain * (played[re]! * rest[re]! + played[im]! * rest[im]!)
      part[im]! += gain * (played[re]! * rest[im]! - played[im]! * rest[re]!)
      doubt[pitch]! *= 1 - (gain * power[pitch]!) / 2
    }
  }

  /** Whatever is known can change, most of all where the way carries much. */
  #renewDoubts(): void {
    const [sums, mayMove] = [this.#sums, this.#mayMove.fill(0)]
    for (const part of this.#isKnown ? this.#parts : []) {
      for (let pitch = 0; pitch < PITCHES; pitch++) mayMove[pitch]! += MAY_MOVE * powerAt(part, pitch)
    }
    for (const [index, part] of this.#parts.entries()) {
      const doubt = this.#doubts[index]!
      const least = LEAST_DOUBT * firstDoubt(index)
      for (let pitch = 0; pitch < PITCHES; pitch++) sums[pitch + 1] = sums[pitch]! + powerAt(part, pitch) + mayMove[pitch]!
      for (let pitch = 0; pitch < PITCHES; pitch++) {
        const [from, to] = [Math.max(0, pitch - WIDE_NEIGHBOURS), Math.min(PITCHES, pitch + WIDE_NEIGHBOURS + 1)]
        const carried = (sums[to]! - sums[from]!) / (to - from)
        doubt[pitch] = Math.max(least, (1 - LASTING_DOUBT / 2) * doubt[pitch]! + LASTING_DOUBT * carried)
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

function firstDoubt(part: number): number {
  return FIRST_DOUBT * FADING ** part
}
