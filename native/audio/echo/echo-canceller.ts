/*
 * Takes out of the microphone's sound what it hears of the loudspeakers.
 *
 * What the computer plays is known. On its way to the microphone it comes later, softer and with the room's echo. `EchoPath` estimates
 * that echo path (a Kalman filter for each frequency bin), and the echo that it predicts is subtracted.
 *
 * Something always remains, above all of the first words, while the path is still being estimated. `VoiceGate` compares the sound before
 * and after the subtraction: where much of it went, there was only an echo, and the rest is silenced. A voice in the room cannot be
 * predicted from what is played, so most of it stays; then everything passes. When in doubt the voice stays, and the echo with it.
 *
 * Both look ahead: what came a moment later helps to understand a sound. So it leaves 0.2 s later than it came. While the computer is
 * silent, or the microphone hears nothing of it, nothing is worked on. `Sidetone` finds the users who hear themselves through the
 * computer: then the voice came before what was played, and it stays.
 */

import { EchoPath, KEPT } from './echo-path.ts'
import { COMPARED_BLOCKS, Sidetone } from './sidetone.ts'
import { BLOCK } from './spectrum.ts'
import { GATE_DELAY, VoiceGate } from './voice-gate.ts'

/** What was played is given so many blocks early, since no echo may seem to come before its sound. */
export const EARLY = 3
/** The echo path is estimated from so many blocks ahead of the one from which the echo is taken. */
const AHEAD = 4
/** How many blocks later the sound leaves. */
export const DELAY = AHEAD + GATE_DELAY
/** After so many silent blocks, about a second, the last of the echo is gone too. */
const SILENCE = 64
/** With so many blocks played that nobody has heard, about two seconds, there is no echo: the user wears a headset. */
const UNHEARD = 128
/** Softer samples are silence. */
export const SOFTEST_SAMPLE = 4
/** What has this many times the power of the room's noise is a sound. */
const OVER_NOISE = 2

export class EchoCanceller {
  readonly #path = new EchoPath()
  readonly #gate = new VoiceGate()
  readonly #heard = Array.from({ length: DELAY + 1 }, () => new Float64Array(BLOCK))
  readonly #rest = new Float64Array(BLOCK)
  #count = KEPT
  /** For how many blocks the computer has played nothing. */
  #silentBlocks = SILENCE
  /** How many blocks were played since the microphone last heard meanwhile what may be an echo. */
  #unheardBlocks = 0
  #noise = Infinity
  readonly #sidetone = new Sidetone()
  /** How many blocks were worked on without a pause. */
  #worked = 0

  /** Takes a block that was played so many blocks before the first one. */
  begin(early: number, played: Float64Array): void {
    this.#path.play(KEPT - early, played)
    this.#sidetone.add(this.#rest, played)
  }

  /** Takes a block of the microphone and what was played at that time, and writes down the block that leaves now. */
  pass(heard: Float64Array, played: Float64Array, into: Float64Array): void {
    const block = this.#count++
    this.#heardAt(block).set(heard)
    const isSilent = played.every((sample) => Math.abs(sample) < SOFTEST_SAMPLE)
    this.#silentBlocks = isSilent ? this.#silentBlocks + 1 : 0
    const isNoise = this.#isNoise(heard)
    this.#sidetone.add(heard, played)
    if (!isSilent && isNoise) this.#unheardBlocks++
    else if (!isSilent) {
      // A look compares that many blocks, so no sound is compared twice.
      if (block % COMPARED_BLOCKS === 0) this.#sidetone.look(EARLY)
      this.#unheardBlocks = this.#sidetone.isPlayed ? UNHEARD : 0
    }
    // Loudspeakers may play next.
    if (this.#unheardBlocks === UNHEARD) {
      this.#path.makeUncertain()
      this.#gate.expectMore()
    }

    if (this.#silentBlocks < SILENCE) this.#path.play(block, played)
    if (this.#silentBlocks < SILENCE && this.#unheardBlocks < UNHEARD) this.#work(block, into)
    else this.#worked = 0
    // What came during a pause leaves as it came.
    if (this.#worked <= DELAY + 1) into.set(this.#heardAt(block - DELAY))
  }

  #work(block: number, into: Float64Array): void {
    this.#worked++
    this.#path.learn(block, this.#heardAt(block))
    const leaving = this.#heardAt(block - AHEAD)
    this.#path.subtract(block - AHEAD, leaving, this.#rest)
    // The silence before the first block is none of the room's.
    if (block >= KEPT + AHEAD) this.#gate.pass(leaving, this.#rest, into)
  }

  #isNoise(heard: Float64Array): boolean {
    // A room's rumble comes and goes, so the lowest sounds are left out.
    let power = 0
    for (let i = 4; i < BLOCK; i++) power += (heard[i]! - heard[i - 4]!) ** 2 / BLOCK
    this.#noise = Math.min(1.005 * this.#noise, power + 1)
    return power < Math.max(OVER_NOISE * this.#noise, SOFTEST_SAMPLE ** 2)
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
