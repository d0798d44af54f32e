import { uptime } from 'node:os'
import { audioDurationMs, sourceAudioBytesPerMs } from '#packages/transcription-protocol/index.ts'
import { type CaptureMode, channelsForMode } from '#shared/recording/capture-mode.ts'

const MINUTE_MS = 60_000
/** A quarter of an hour of two channels. Its size counts, not its age: what was heard before a sleep is as good as ever. */
const MAX_BYTES = 15 * MINUTE_MS * sourceAudioBytesPerMs(2)
/** Sound that comes so much too late follows a gap, such as a sleep of the computer. */
const GAP_MS = 5000
/** Some platforms count their uptime in whole seconds. */
const UPTIME_SLACK_MS = 2000

/** Sound from the same devices without a gap. */
export interface Take {
  readonly mode: CaptureMode
  /** When its first piece was heard, in milliseconds since the epoch. A busy computer hands some over late, so the promptest tells. */
  beganAt: number
  /** How long it is by now. */
  lengthMs: number
}

export interface HeardSound {
  chunk: Buffer
  /** When it was handed over, and how far the other side lagged behind the microphone then. */
  wallMs: number
  speakerBacklogMs: number
}

interface LoggedSound extends HeardSound {
  take: Take
  /** Where in its take it lies, and how long it is. */
  offsetMs: number
  durationMs: number
}

/** What was heard and is not known to have arrived, piece by piece, in its order. A full log loses its oldest minute. */
export class SoundLog {
  readonly #sound: LoggedSound[] = []
  /** So many pieces at the beginning are on their way. */
  #sentCount = 0
  #byteLength = 0
  readonly #bootedAt = bootedAt()
  /** The one that is being heard. */
  #lastTake: Take = { mode: 'mic-only', beganAt: Infinity, lengthMs: 0 }
  #about: object

  /** The next start of the app learns this of what is left of it. */
  constructor(about: object = {}) {
    this.#about = about
  }

  get about(): object {
    return this.#about
  }

  set about(about: object) {
    this.#about = about
  }

  /** By how much the clock has been set since the log began. No sound is missing for that, as it is after a sleep. */
  get clockSetByMs(): number {
    const setByMs = bootedAt() - this.#bootedAt
    return Math.abs(setByMs) > UPTIME_SLACK_MS ? Math.round(setByMs) : 0
  }

  /** The time by the clock as it was set then. All times of the log are of that clock. */
  get now(): number {
    return Date.now() - this.clockSetByMs
  }

  get isEmpty(): boolean {
    return this.#sound.length === 0
  }

  /** The next piece to send. */
  get next(): HeardSound | undefined {
    return this.#sound[this.#sentCount]
  }

  /** The take to which that belongs, or will belong. */
  get take(): Take {
    return this.#sound[this.#sentCount]?.take ?? this.#lastTake
  }

  /** When that was heard, or will be, in milliseconds since the epoch. */
  get nextHeardAt(): number {
    const { take, offsetMs } = this.#sound[this.#sentCount] ?? { take: this.#lastTake, offsetMs: this.#lastTake.lengthMs }
    return Math.round(Math.min(this.now, take.beganAt + offsetMs))
  }

  /** How much there is. */
  get lengthMs(): number {
    return lengthOf(this.#sound)
  }

  /** How much of it is on its way. */
  get sentMs(): number {
    return lengthOf(this.#sound.slice(0, this.#sentCount))
  }

  /** Whether it has all that there was to hear since then, in milliseconds since the epoch. */
  isWholeSince(heardAt: number): boolean {
    let reachedAt = heardAt
    return this.#sound.every(({ take, offsetMs, durationMs }) => {
      const beganAt = take.beganAt + offsetMs
      const isNext = beganAt - reachedAt <= GAP_MS
      reachedAt = beganAt + durationMs
      return isNext
    })
  }

  /** What is added from now on comes from other devices, or after a gap. */
  beginTake(mode: CaptureMode): void {
    this.#lastTake = { mode, beganAt: Infinity, lengthMs: 0 }
  }

  add(sound: HeardSound): void {
    const { now } = this
    const { mode, beganAt, lengthMs } = this.#lastTake
    const durationMs = audioDurationMs(sound.chunk.length, channelsForMode(mode))
    if (now - durationMs - (beganAt + lengthMs) > GAP_MS) this.beginTake(mode)
    const take = this.#lastTake
    this.#sound.push({ ...sound, take, offsetMs: take.lengthMs, durationMs })
    take.lengthMs += durationMs
    take.beganAt = Math.min(take.beganAt, now - take.lengthMs)
    this.#byteLength += sound.chunk.length
    if (this.#byteLength > MAX_BYTES) this.#dropOldestMinute()
  }

  /** What an earlier log has left comes first. Nothing of this one may be on its way. */
  putBefore(earlier: SoundLog): void {
    this.#sound.unshift(...earlier.#sound)
    this.#byteLength += earlier.#byteLength
    earlier.clear()
    while (this.#byteLength > MAX_BYTES) this.#dropOldestMinute()
  }

  noteSent(): void {
    this.#sentCount++
  }

  /** The first piece that was sent has arrived, and leaves the log. */
  takeSent(): HeardSound {
    this.#sentCount--
    return this.#remove(0)
  }

  /** What was on its way is lost, and has to be sent again. */
  sendAgain(): void {
    this.#sentCount = 0
  }

  /** Nobody will take any of it. */
  clear(): void {
    this.#sound.length = this.#sentCount = this.#byteLength = 0
  }

  /** Has what waits outlive the app, which ends now. */
  keep(): void {}

  /** Nobody wants the next take. */
  dropTake(): void {
    const { take } = this
    while (this.next && this.take === take) this.#remove(this.#sentCount)
  }

  /** Behind the gap that this leaves begins another take. */
  #dropOldestMinute(): void {
    for (let droppedMs = 0; droppedMs < MINUTE_MS && this.next;) droppedMs += this.#remove(this.#sentCount).durationMs
    const { take } = this
    const rest = { ...take }
    for (const sound of this.#sound.slice(this.#sentCount)) if (sound.take === take) sound.take = rest
    if (this.#lastTake === take) this.#lastTake = rest
  }

  #remove(index: number): LoggedSound {
    const [sound] = this.#sound.splice(index, 1) as [LoggedSound]
    this.#byteLength -= sound.chunk.length
    return sound
  }
}

/** It changes when the clock is set. */
function bootedAt(): number {
  return Date.now() - uptime() * 1000
}

function lengthOf(sound: readonly LoggedSound[]): number {
  return sound.reduce((sum, { durationMs }) => sum + durationMs, 0)
}
