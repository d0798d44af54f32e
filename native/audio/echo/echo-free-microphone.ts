import { DELAY, EchoCanceller } from './echo-canceller.ts'
import { BLOCK } from './spectrum.ts'

const BYTES_PER_SAMPLE = 2
const BLOCK_BYTES = BLOCK * BYTES_PER_SAMPLE
const BYTES_PER_MS = 16 * BYTES_PER_SAMPLE

/** The microphone's sound waits no longer for that of the computer, which may have broken off. */
const LONGEST_WAIT = 300 * BYTES_PER_MS
/** Of what the computer has played, so much is kept. */
const KEPT_PLAYED = 2000 * BYTES_PER_MS
/** Pieces can come late, on a busy machine for a second, but never early. So the earliest of this time tells how far a sound has come. */
const COMPARED_MS = 5000
/** After so long without a piece some sound was lost, as when the program that delivers it was started again. */
const LONGEST_PAUSE_MS = 800
/** The two run by clocks of their own. Once they are this far from where they were joined, they are joined anew. */
const MOST_DRIFT = 40 * BYTES_PER_MS
/** No echo may seem to come before its sound, so what was played a little later is taken. */
const RESERVE = 50 * BYTES_PER_MS
/** More would hold up the app. */
const MOST_BLOCKS_AT_ONCE = 16
/** Softer samples are silence. */
const SOFTEST_SAMPLE = 4

/**
 * Brings together the microphone and what the computer plays, and delivers the microphone's sound without the second. Both are signed
 * 16-bit samples at 16 000 Hz, whose pieces can end within a sample. Until something is played, the sound passes at once and untouched.
 * From then on it comes some 0.2 s later, and so that both sides stay in step, the computer's sound is held back for as long.
 */
export class EchoFreeMicrophone {
  readonly #onAudio: (pcm: Buffer, delayMs: number) => void
  readonly #canceller = new EchoCanceller()
  readonly #heardBlock = new Float64Array(BLOCK)
  readonly #playedBlock = new Float64Array(BLOCK)
  readonly #cleanBlock = new Float64Array(BLOCK)

  /** The microphone's sound that is still to be worked on, and where it begins, in bytes since the first. */
  #heard = Buffer.alloc(0)
  #heardFrom = 0
  #played = Buffer.alloc(0)
  #playedFrom = 0
  #hasPlayed = false
  /** Up to where the computer's sound was passed on. */
  #passedTo = 0
  #onComputer: (pcm: Buffer) => void = () => undefined
  /** The canceller begins with silence, which nobody has heard. */
  #surplusBlocks = DELAY

  readonly #heardProgress = new Progress()
  readonly #playedProgress = new Progress()
  /** What was played when a byte was heard is so many bytes further on. */
  #distance: number | undefined

  /** `delayMs` says how long ago the end of the sound was heard. */
  constructor(onAudio: (pcm: Buffer, delayMs: number) => void) {
    this.#onAudio = onAudio
  }

  /** `onComputer` gets the sound back when that of the microphone has come as far. */
  hearComputer(chunk: Buffer, onComputer: (pcm: Buffer) => void): void {
    this.#onComputer = onComputer
    this.#played = Buffer.concat([this.#played, chunk])
    this.#playedProgress.note(this.#playedFrom + this.#played.length)
    const surplus = Math.max(0, this.#played.length - KEPT_PLAYED)
    this.#passComputer(this.#playedFrom + surplus)
    this.#played = this.#played.subarray(surplus)
    this.#playedFrom += surplus
    this.#hasPlayed ||= isAudible(chunk)
    if (!this.#hasPlayed) this.#passComputer(Infinity)
  }

  hear(chunk: Buffer): void {
    this.#heard = Buffer.concat([this.#heard, chunk])
    const { length } = this.#heard
    this.#heardProgress.note(this.#heardFrom + length)
    if (this.#played.length > 0) this.#join()
    if (this.#hasPlayed) return this.#work()
    const whole = length - (length % BYTES_PER_SAMPLE)
    this.#onAudio(this.#heard.subarray(0, whole), 0)
    this.#heard = this.#heard.subarray(whole)
    this.#heardFrom += whole
  }

  /** Delivers what still waits. */
  end(): void {
    this.#passComputer(Infinity)
    if (!this.#hasPlayed) return
    const missing = this.#waiting
    const blocks = Math.ceil(this.#heard.length / BLOCK_BYTES) + DELAY
    this.#heard = Buffer.concat([this.#heard], blocks * BLOCK_BYTES)
    const clean = this.#clean(blocks).subarray(0, missing)
    if (clean.length > 0) this.#onAudio(clean, 0)
  }

  /** How much was heard that is still to be delivered. */
  get #waiting(): number {
    return this.#heard.length + (DELAY - this.#surplusBlocks) * BLOCK_BYTES
  }

  #passComputer(to: number): void {
    const sound = this.#played.subarray(this.#passedTo - this.#playedFrom, Math.max(0, to - this.#playedFrom))
    this.#passedTo += sound.length
    if (sound.length > 0) this.#onComputer(sound)
  }

  #join(): void {
    const distance = this.#playedProgress.lead - this.#heardProgress.lead + RESERVE
    if (this.#hasPlayed && this.#distance !== undefined && Math.abs(distance - this.#distance) <= MOST_DRIFT) return
    this.#distance = BYTES_PER_SAMPLE * Math.round(distance / BYTES_PER_SAMPLE)
  }

  #work(): void {
    const { length } = this.#heard
    const playedTo = this.#playedFrom + this.#played.length - (this.#distance ?? 0) - this.#heardFrom
    const ready = Math.floor(Math.min(length, Math.max(playedTo, length - LONGEST_WAIT)) / BLOCK_BYTES)
    if (ready <= 0) return
    const clean = this.#clean(Math.min(ready, MOST_BLOCKS_AT_ONCE))
    if (clean.length > 0) this.#onAudio(clean, this.#waiting / BYTES_PER_MS)
    if (ready > MOST_BLOCKS_AT_ONCE) setImmediate(() => this.#work())
  }

  /** Takes so many blocks through the canceller. */
  #clean(blocks: number): Buffer {
    const clean = Buffer.alloc(blocks * BLOCK_BYTES)
    let length = 0
    for (let block = 0; block < blocks; block++) {
      read(this.#heard, block * BLOCK_BYTES, this.#heardBlock)
      const position = this.#heardFrom + block * BLOCK_BYTES + (this.#distance ?? 0)
      read(this.#played, position - this.#playedFrom, this.#playedBlock)
      this.#canceller.pass(this.#heardBlock, this.#playedBlock, this.#cleanBlock)
      if (this.#surplusBlocks > 0) this.#surplusBlocks--
      else for (const sample of this.#cleanBlock) length = clean.writeInt16LE(toInt16(sample), length)
    }
    this.#heard = this.#heard.subarray(blocks * BLOCK_BYTES)
    this.#heardFrom += blocks * BLOCK_BYTES
    this.#passComputer(this.#heardFrom - DELAY * BLOCK_BYTES + (this.#distance ?? 0) - RESERVE)
    return clean.subarray(0, length)
  }
}

/** How far a sound has come, beside the clock. */
class Progress {
  #pieces: { at: number; lead: number }[] = []

  note(bytes: number): void {
    const at = performance.now()
    const since = at - (this.#pieces.at(-1)?.at ?? at) > LONGEST_PAUSE_MS ? at : at - COMPARED_MS
    this.#pieces = [...this.#pieces.filter((piece) => piece.at > since), { at, lead: bytes - at * BYTES_PER_MS }]
  }

  get lead(): number {
    return Math.max(...this.#pieces.map(({ lead }) => lead))
  }
}

/** Reads a block of samples. What is not there is silence. */
function read(sound: Buffer, from: number, into: Float64Array): void {
  for (let i = 0, at = from; i < BLOCK; i++, at += BYTES_PER_SAMPLE) {
    into[i] = at >= 0 && at + BYTES_PER_SAMPLE <= sound.length ? sound.readInt16LE(at) : 0
  }
}

function toInt16(sample: number): number {
  return Math.max(-32_768, Math.min(32_767, Math.round(sample)))
}

function isAudible(sound: Buffer): boolean {
  for (let at = 0; at + BYTES_PER_SAMPLE <= sound.length; at += BYTES_PER_SAMPLE) {
    if (Math.abs(sound.readInt16LE(at)) >= SOFTEST_SAMPLE) return true
  }
  return false
}
