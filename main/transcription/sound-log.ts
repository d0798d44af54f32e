import { uptime } from 'node:os'
import { audioDurationMs, sourceAudioBytesPerMs } from '#packages/transcription-protocol/index.ts'
import { type CaptureMode, channelsForMode } from '#shared/recording/capture-mode.ts'
import { log } from './provider-log.ts'
import type { FiledSound, LeftSound, SoundFile } from './sound-file.ts'

/** Sound that comes so much too late follows a gap, such as a sleep of the computer. */
const GAP_MS = 5000
/** A busy computer hands sound over later by less than this. */
const LATE_MS = 1000
/** Some platforms count their uptime in whole seconds. */
const UPTIME_SLACK_MS = 2000
/** After so much more sound is looked whether what waits has to be kept. */
const KEEP_INTERVAL_MS = 3000
/** With a good connection no more than this waits. */
const LITTLE_MS = 2000
/** So long a disk is left alone that takes nothing. */
const FULL_DISK_MS = 60_000
/** What waits is joined to pieces of this length: of hours in small ones, the next start would take seconds to find them all. */
const PIECE_MS = 1000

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

interface LoggedSound extends Omit<HeardSound, 'chunk'> {
  /** What lies in a file takes no memory. */
  chunk: Buffer[] | FiledSound
  take: Take
  /** Where in its take it lies, and how long it is. */
  offsetMs: number
  durationMs: number
}

/**
 * What was heard and is not known to have arrived, piece by piece, in its order. While more waits than a good connection lets wait, it lies
 * in a file, which goes with the last piece in it.
 */
export class SoundLog {
  #pieces: LoggedSound[] = []
  /** So many pieces, at the beginning, are on their way. */
  #sentCount = 0
  /** How much was heard since it was last looked whether that has to be kept. */
  #unseenMs = 0
  readonly #bootedAt = bootedAt()
  /** The take that is being heard. */
  #lastTake: Take = { mode: 'mic-only', beganAt: Infinity, lengthMs: 0 }
  #about: object
  readonly #newFile: (about: object) => SoundFile

  constructor(about: object, newFile: (about: object) => SoundFile, left: LeftSound[] = []) {
    this.#about = about
    this.#newFile = newFile
    for (const piece of left) this.#restore(piece)
  }

  /** What the next start of the app learns of the sound that it finds. */
  get about(): object {
    return this.#about
  }

  set about(about: object) {
    this.#about = about
    for (const file of this.#files) file.setAbout(about)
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
    return this.#pieces.length === 0
  }

  /** The next piece to send. */
  get next(): Buffer | undefined {
    const next = this.#pieces[this.#sentCount]
    return next && soundOf(next)
  }

  /** The take to which that belongs, or will belong. */
  get take(): Take {
    return this.#pieces[this.#sentCount]?.take ?? this.#lastTake
  }

  /** When that was heard, or will be, in milliseconds since the epoch. */
  get nextHeardAt(): number {
    const { take, offsetMs } = this.#pieces[this.#sentCount] ?? { take: this.#lastTake, offsetMs: this.#lastTake.lengthMs }
    return Math.round(Math.min(this.now, take.beganAt + offsetMs))
  }

  /** Whether that came long after it was heard, as after a hang of the app. */
  get isNextLate(): boolean {
    const next = this.#pieces[this.#sentCount]
    if (!next) return false
    const { take, offsetMs, durationMs, wallMs } = next
    return wallMs - this.clockSetByMs - (take.beganAt + offsetMs + durationMs) > LATE_MS
  }

  /** How much there is. */
  get lengthMs(): number {
    return lengthOf(this.#pieces)
  }

  /** Whether more waits than a good connection lets wait. */
  get isBehind(): boolean {
    return this.lengthMs > LITTLE_MS
  }

  /** How much of it is on its way. */
  get sentMs(): number {
    return lengthOf(this.#pieces.slice(0, this.#sentCount))
  }

  /** Whether it has all that there was to hear since then, in milliseconds since the epoch. */
  isWholeSince(heardAt: number): boolean {
    let reachedAt = heardAt
    return this.#pieces.every(({ take, offsetMs, durationMs }) => {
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

  add({ chunk, ...circumstances }: HeardSound): void {
    const { now } = this
    const { mode, beganAt, lengthMs } = this.#lastTake
    const durationMs = audioDurationMs(chunk.byteLength, channelsForMode(mode))
    if (now - durationMs - (beganAt + lengthMs) > GAP_MS) this.beginTake(mode)
    const take = this.#lastTake
    const last = this.#pieces[Math.max(this.#pieces.length - 1, this.#sentCount)]
    if (last?.take === take && !isFiled(last.chunk) && last.durationMs + durationMs <= PIECE_MS) {
      last.chunk.push(chunk)
      Object.assign(last, circumstances, { durationMs: last.durationMs + durationMs })
    } else this.#pieces.push({ ...circumstances, chunk: [chunk], take, offsetMs: take.lengthMs, durationMs })
    take.lengthMs += durationMs
    take.beganAt = Math.min(take.beganAt, now - take.lengthMs)
    this.#unseenMs += durationMs
    if (this.#unseenMs < KEEP_INTERVAL_MS) return
    this.#unseenMs = 0
    if (this.isBehind) this.keep()
  }

  /** What an earlier log has left comes first, with its file. Nothing of this one may be on its way. */
  putBefore(earlier: SoundLog): void {
    earlier.about = this.#about
    earlier.keep()
    this.#pieces = [...earlier.#pieces, ...this.#pieces]
    earlier.#pieces = []
    earlier.#sentCount = 0
  }

  noteSent(): void {
    this.#sentCount++
  }

  /** The first piece that was sent has arrived, and leaves the log. */
  takeSent(): Omit<HeardSound, 'chunk'> & { durationMs: number } {
    this.#sentCount--
    return this.#remove(0)
  }

  /** What was on its way is lost, and has to be sent again. */
  sendAgain(): void {
    this.#sentCount = 0
  }

  /** Writes all that waits to the file at once, since the app may end. */
  keep(): void {
    const filedCount = this.#pieces.findLastIndex(({ chunk }) => isFiled(chunk)) + 1
    const lastFiled = this.#pieces[filedCount - 1]?.chunk
    let file = isFiled(lastFiled) ? lastFiled.file : undefined
    const { clockSetByMs } = this
    try {
      for (const piece of this.#pieces.slice(filedCount)) {
        const { chunk, take, offsetMs } = piece
        const heardAt = Math.round(take.beganAt + offsetMs + clockSetByMs)
        file ??= this.#newFile(this.#about)
        if (!isFiled(chunk)) piece.chunk = file.add(chunk, { mode: take.mode, heardAt, offsetMs })
      }
      file?.force()
    } catch (error) {
      log.error('Failed to keep sound that waits; it stays in memory:', error)
      this.#unseenMs = -FULL_DISK_MS
    }
  }

  /** Nobody will take any of it. */
  clear(): void {
    for (const file of this.#files) file.remove()
    this.#pieces = []
    this.#sentCount = 0
  }

  /** Nobody wants the last of it. What is on its way stays. */
  dropLast(durationMs: number): void {
    for (let restMs = durationMs; restMs > 0 && this.#pieces.length > this.#sentCount;) {
      const piece = this.#pieces.at(-1)!
      const keptMs = Math.floor(piece.durationMs - restMs)
      const kept = keptMs > 0 && soundOf(piece).subarray(0, keptMs * sourceAudioBytesPerMs(channelsForMode(piece.take.mode)))
      this.#remove(this.#pieces.length - 1)
      if (kept) this.#pieces.push({ ...piece, chunk: [kept], durationMs: keptMs })
      restMs -= piece.durationMs
    }
  }

  /** Nobody wants the next take. */
  dropTake(): void {
    const { take } = this
    while (this.#pieces[this.#sentCount]?.take === take) this.#remove(this.#sentCount)
  }

  get #files(): Set<SoundFile> {
    return new Set(this.#pieces.flatMap(({ chunk }) => (isFiled(chunk) ? chunk.file : [])))
  }

  #remove(index: number): LoggedSound {
    const [piece] = this.#pieces.splice(index, 1) as [LoggedSound]
    if (isFiled(piece.chunk)) piece.chunk.file.letGo(piece.chunk)
    return piece
  }

  #restore({ mode, heardAt, offsetMs, chunk }: LeftSound): void {
    // Within a take nothing is missing.
    if (mode !== this.#lastTake.mode || offsetMs !== this.#lastTake.lengthMs) this.beginTake(mode)
    const take = this.#lastTake
    const durationMs = audioDurationMs(chunk.byteLength, channelsForMode(mode))
    take.beganAt = Math.min(take.beganAt, heardAt - offsetMs)
    take.lengthMs = offsetMs + durationMs
    this.#pieces.push({ chunk, take, offsetMs, durationMs, wallMs: heardAt + durationMs, speakerBacklogMs: 0 })
  }
}

function soundOf({ chunk }: LoggedSound): Buffer {
  return isFiled(chunk) ? chunk.file.read(chunk) : Buffer.concat(chunk)
}

function isFiled(chunk: Buffer[] | FiledSound | undefined): chunk is FiledSound {
  return chunk !== undefined && !Array.isArray(chunk)
}

/** It changes when the clock is set. */
function bootedAt(): number {
  return Date.now() - uptime() * 1000
}

function lengthOf(pieces: readonly LoggedSound[]): number {
  return pieces.reduce((sum, { durationMs }) => sum + durationMs, 0)
}
