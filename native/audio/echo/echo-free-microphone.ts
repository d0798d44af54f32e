import { DELAY, EARLY, EchoCanceller, SOFTEST_SAMPLE } from './echo-canceller.ts'
import { BLOCK } from './spectrum.ts'

const BYTES_PER_SAMPLE = 2
const BLOCK_BYTES = BLOCK * BYTES_PER_SAMPLE
const BYTES_PER_MS = 16 * BYTES_PER_SAMPLE

/** Of what the computer has played, about four seconds are kept: so many bytes. */
const KEPT_PLAYED = 2 ** 17
/** So much of the computer's sound may come sooner than the microphone's. A piece is at most two seconds long. */
const MOST_AHEAD = 1000 * BYTES_PER_MS
/** Pieces can come late, on a busy machine for a second, but never early. So the earliest of this time tells how far a sound has come. */
const COMPARED_MS = 2000
/** The most that is delivered at once. After a standstill there can be a minute of it, and whoever gets it keeps only the newest of too much. */
const MOST_AT_ONCE = 4000 * BYTES_PER_MS
/** Something of either sound comes ten times a second. After so long without any, the app or the machine has stood still. */
const STANDSTILL_MS = 400
/**
 * After so long without a piece some sound was lost, as when the program that delivers it was started again. So the microphone's sound waits
 * no longer for that of the computer.
 */
const LONGEST_PAUSE_MS = 800
/** What comes later than this has to catch up. */
const MOST_LATE = 200 * BYTES_PER_MS
/** So many blocks are worked on at a time, a second. */
const MOST_BLOCKS = 62
/** What was played is given so early. */
const RESERVE = EARLY * BLOCK_BYTES
/**
 * The two run by clocks of their own, and devices change how late they deliver. Once the two are this far from where they were aligned,
 * they are aligned anew. An echo takes longer than a block on its way, so until then none seems to come before its sound.
 */
const MOST_DRIFT = RESERVE + BLOCK_BYTES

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
  #heard: Buffer = Buffer.alloc(0)
  #heardFrom = 0
  /** The latest of what the computer has played, in a ring, and where it ends. */
  readonly #played = Buffer.alloc(KEPT_PLAYED)
  #playedTo = 0
  #hasPlayed = false
  /** The computer's sound that is held back, and up to where it was passed on. */
  readonly #heldBack: Buffer[] = []
  #passedTo = 0
  #onComputer: (pcm: Buffer) => void = () => undefined
  /** The canceller begins with silence, which nobody has heard. */
  #surplusBlocks = DELAY

  readonly #progress = new Progress()
  /** By how many bytes what was played is further on than what was heard at the same time. */
  #offset: number | undefined

  /** `delayMs` says how long ago the end of the sound was heard. */
  constructor(onAudio: (pcm: Buffer, delayMs: number) => void) {
    this.#onAudio = onAudio
  }

  /**
   * `onComputer` gets the sound back when that of the microphone has come as far. Answers whether so much has come that the next piece has
   * to wait until the microphone's sound has gone on.
   */
  hearComputer(chunk: Buffer, onComputer: (pcm: Buffer) => void): boolean {
    this.#onComputer = onComputer
    this.#heldBack.push(chunk)
    const latest = chunk.subarray(-KEPT_PLAYED)
    const at = (this.#playedTo + chunk.length - latest.length) % KEPT_PLAYED
    latest.copy(this.#played, 0, latest.copy(this.#played, at))
    this.#playedTo += chunk.length
    this.#progress.note('played', this.#playedTo)
    this.#hasPlayed ||= isAudible(chunk)
    this.#passComputer(this.#hasPlayed ? this.#playedTo - KEPT_PLAYED : this.#playedTo)
    if (this.#progress.isCatchingUp) this.#work()
    const ahead = this.#offset === undefined ? 0 : this.#playedTo - this.#offset - this.#heardFrom
    return ahead > MOST_AHEAD
  }

  hear(chunk: Buffer): void {
    this.#heard = this.#heard.length > 0 ? Buffer.concat([this.#heard, chunk]) : chunk
    this.#progress.note('heard', this.#heardFrom + this.#heard.length)
    this.#align()
    this.#work()
  }

  /** Delivers what still waits. */
  end(): void {
    this.#passComputer(this.#playedTo)
    if (!this.#hasPlayed) return this.#pass(this.#heard.length)
    const missing = this.#waiting
    const blocks = Math.ceil(this.#heard.length / BLOCK_BYTES) + DELAY
    this.#heard = Buffer.concat([this.#heard], blocks * BLOCK_BYTES)
    this.#deliver(this.#clean(blocks).subarray(0, missing), 0)
  }

  /** How many bytes were heard that are still to be delivered. */
  get #waiting(): number {
    return this.#heard.length + (DELAY - this.#surplusBlocks) * BLOCK_BYTES
  }

  #passComputer(to: number): void {
    while (this.#passedTo < to && this.#heldBack.length > 0) {
      const [chunk] = this.#heldBack as [Buffer]
      const sound = chunk.subarray(0, to - this.#passedTo)
      if (sound.length === chunk.length) this.#heldBack.shift()
      else this.#heldBack[0] = chunk.subarray(sound.length)
      this.#passedTo += sound.length
      this.#onComputer(sound)
    }
  }

  #align(): void {
    const offset = this.#progress.offset + RESERVE
    if (!Number.isFinite(offset)) return
    if (this.#hasPlayed && this.#offset !== undefined && Math.abs(offset - this.#offset) <= MOST_DRIFT) return
    this.#offset = BYTES_PER_SAMPLE * Math.round(offset / BYTES_PER_SAMPLE)
  }

  /** Delivers what waits for nothing more: the computer's sound of that time is there, or has stopped coming. */
  #work(): void {
    const { length } = this.#heard
    const playedTo = this.#playedTo - (this.#offset ?? 0) - this.#heardFrom
    const { isCatchingUp } = this.#progress
    if (!this.#hasPlayed) return this.#pass(isCatchingUp ? Math.min(length, playedTo) : length)
    const ready = Math.min(length, isCatchingUp ? playedTo : Math.max(playedTo, length - LONGEST_PAUSE_MS * BYTES_PER_MS))
    for (let blocks = Math.floor(ready / BLOCK_BYTES); blocks > 0; blocks -= MOST_BLOCKS) {
      if (this.#surplusBlocks === DELAY) this.#begin()
      this.#deliver(this.#clean(Math.min(blocks, MOST_BLOCKS)), this.#waiting / BYTES_PER_MS)
    }
  }

  /** Delivers so many bytes as they are. */
  #pass(length: number): void {
    const whole = length - (length % BYTES_PER_SAMPLE)
    if (whole <= 0) return
    const sound = this.#heard.subarray(0, whole)
    this.#heard = this.#heard.subarray(whole)
    this.#heardFrom += whole
    this.#deliver(sound, this.#heard.length / BYTES_PER_MS)
  }

  #deliver(sound: Buffer, delayMs: number): void {
    for (let from = 0, to; from < sound.length; from = to) {
      to = Math.min(sound.length, from + MOST_AT_ONCE)
      this.#onAudio(sound.subarray(from, to), delayMs + (sound.length - to) / BYTES_PER_MS)
    }
  }

  /** What was played shortly before is heard in the first block. */
  #begin(): void {
    for (let early = EARLY; early > 0; early--) {
      this.#readPlayed(this.#heardFrom - early * BLOCK_BYTES + (this.#offset ?? 0))
      this.#canceller.begin(early, this.#playedBlock)
    }
  }

  /** Takes so many blocks through the canceller. */
  #clean(blocks: number): Buffer {
    const clean = Buffer.alloc(blocks * BLOCK_BYTES)
    let length = 0
    for (let block = 0; block < blocks; block++) {
      for (let i = 0; i < BLOCK; i++) this.#heardBlock[i] = this.#heard.readInt16LE(block * BLOCK_BYTES + i * BYTES_PER_SAMPLE)
      this.#readPlayed(this.#heardFrom + block * BLOCK_BYTES + (this.#offset ?? 0))
      this.#canceller.pass(this.#heardBlock, this.#playedBlock, this.#cleanBlock)
      if (this.#surplusBlocks > 0) this.#surplusBlocks--
      else for (const sample of this.#cleanBlock) length = clean.writeInt16LE(toInt16(sample), length)
    }
    this.#heard = this.#heard.subarray(blocks * BLOCK_BYTES)
    this.#heardFrom += blocks * BLOCK_BYTES
    this.#passComputer(this.#heardFrom - DELAY * BLOCK_BYTES + (this.#offset ?? 0) - RESERVE)
    return clean.subarray(0, length)
  }

  /** Reads a block of what was played. What is not there is silence. */
  #readPlayed(from: number): void {
    for (let i = 0, at = from; i < BLOCK; i++, at += BYTES_PER_SAMPLE) {
      const isThere = at >= Math.max(0, this.#playedTo - KEPT_PLAYED) && at + BYTES_PER_SAMPLE <= this.#playedTo
      this.#playedBlock[i] = isThere ? this.#played.readInt16LE(at % KEPT_PLAYED) : 0
    }
  }
}

type Side = 'heard' | 'played'

/** How far the two sounds have come, beside the clock. */
class Progress {
  /** By how much each was furthest ahead of the clock: in the last seconds, and since `#since`. */
  readonly #leads: Record<Side, [number, number]> = { heard: [-Infinity, -Infinity], played: [-Infinity, -Infinity] }
  #since = -Infinity
  readonly #cameAt: Record<Side, number> = { heard: -Infinity, played: -Infinity }
  /** How long the app has stood still. By its own time, which the others are of, nothing has paused for that. */
  #stillMs = 0
  /** What was played while it stood still may be coming yet. */
  #isLate = false

  note(side: Side, bytes: number): void {
    const stillMs = this.#now - Math.max(this.#cameAt.heard, this.#cameAt.played)
    if (stillMs > STANDSTILL_MS && stillMs < Infinity) {
      this.#stillMs += stillMs
      this.#isLate = true
      this.#beginWindow()
    }
    if (this.#now - this.#cameAt[side] > LONGEST_PAUSE_MS) this.#leads[side] = [-Infinity, -Infinity]
    this.#cameAt[side] = this.#now
    if (this.#now - this.#since > COMPARED_MS) {
      for (const leads of Object.values(this.#leads)) leads[0] = -Infinity
      this.#isLate = false
      this.#beginWindow()
    }
    const lead = bytes - performance.now() * BYTES_PER_MS
    const leads = this.#leads[side]
    // What comes faster than it can be heard is late, and tells nothing until it has caught up.
    if (leads[1] > -Infinity && lead > leads[1] + MOST_LATE) this.#since = this.#now
    leads[1] = Math.max(leads[1], lead)
    if (side === 'played' && lead > leads[0] - MOST_LATE) this.#isLate = false
  }

  /** By how much what was played is further on than what was heard at the same time. Without one of them that is no number. */
  get offset(): number {
    return Math.max(...this.#leads.played) - Math.max(...this.#leads.heard)
  }

  /** Whether the computer's sound is late, but comes faster than it can be heard. */
  get isCatchingUp(): boolean {
    return this.#isLate && this.#now - Math.min(this.#since, this.#cameAt.played) <= LONGEST_PAUSE_MS
  }

  #beginWindow(): void {
    for (const leads of Object.values(this.#leads)) leads.splice(0, 2, Math.max(...leads), -Infinity)
    this.#since = this.#now
  }

  /** The app's own time. */
  get #now(): number {
    return performance.now() - this.#stillMs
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
