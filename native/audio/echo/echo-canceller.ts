/*
 * Takes out of the microphone's sound what it hears of the loudspeakers.
 *
 * What the computer plays is known. On its way to the microphone it comes later, softer and with the room's echo. `EchoPath` learns that
 * way by trying to foretell what the microphone hears, and correcting itself by the difference. What it foretells is subtracted.
 *
 * Something always remains, above all of the first words, while the way is still being learnt. `VoiceGate` compares the sound before and
 * after the subtraction: where much of it went, there was only an echo, and the rest is silenced. A voice in the room cannot be foretold
 * from what is played, so most of it stays; then everything passes. When in doubt the voice stays, and the echo with it.
 *
 * Both look ahead: what came a moment later helps to understand a sound. So it leaves 0.2 s later than it came.
 */

import { EchoPath, KEPT } from './echo-path.ts'
import { BLOCK } from './spectrum.ts'
import { GATE_DELAY, VoiceGate } from './voice-gate.ts'

/** The way is learnt from so many blocks ahead of the one from which the echo is taken. */
const AHEAD = 4
/** How many blocks later the sound leaves. */
export const DELAY = AHEAD + GATE_DELAY
/** After so many silent blocks, about a second, the last of the echo is gone too. */
const SILENCE = 64
/** Softer samples are silence. */
const SOFTEST_SAMPLE = 4

export class EchoCanceller {
  readonly #path = new EchoPath()
  readonly #gate = new VoiceGate()
  readonly #heard = Array.from({ length: DELAY + 1 }, () => new Float64Array(BLOCK))
  readonly #rest = new Float64Array(BLOCK)
  #count = KEPT
  #silentBlocks = SILENCE
  /** How many blocks were worked on since the computer was last silent. */
  #worked = 0

  /** Takes a block of the microphone and what was played at that time, and writes down the block that leaves now. */
  pass(heard: Float64Array, played: Float64Array, into: Float64Array): void {
    const block = this.#count++
    this.#heardAt(block).set(heard)
    this.#silentBlocks = played.some((sample) => Math.abs(sample) >= SOFTEST_SAMPLE) ? 0 : this.#silentBlocks + 1
    if (this.#silentBlocks < SILENCE) this.#work(block, played, into)
    else this.#worked = 0
    // What came while the computer was silent leaves as it came.
    if (this.#worked <= DELAY + 1) into.set(this.#heardAt(block - DELAY))
  }

  #work(block: number, played: Float64Array, into: Float64Array): void {
    this.#worked++
    this.#path.play(block, played)
    this.#path.learn(block, this.#heardAt(block))
    const leaving = this.#heardAt(block - AHEAD)
    this.#path.subtract(block - AHEAD, leaving, this.#rest)
    // The silence before the first block is none of the room's.
    if (block >= KEPT + AHEAD) this.#gate.pass(leaving, this.#rest, into)
  }

  #heardAt(block: number): Float64Array {
    return this.#heard[block % this.#heard.length]!
  }
}

/** Lets the first sound be worked on as fast as what follows it: a program is only compiled while it runs, which takes some 30 ms. */
export function prepareEchoCanceller(): void {
  const canceller = new EchoCanceller()
  const sound = Float64Array.from({ length: BLOCK }, (_, i) => 1000 * Math.sin(i * i))
  let blocks = 50
  const pass = (): void => {
    canceller.pass(sound, sound, new Float64Array(BLOCK))
    if (--blocks > 0) setImmediate(pass)
  }
  setImmediate(pass)
}
