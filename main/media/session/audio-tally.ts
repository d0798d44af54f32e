import { posix } from 'node:path'
import type { CapturedAudio } from '#shared/media/capture.ts'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import type { JournalEntry } from './audio-journal.ts'
import { NS_PER_SECOND } from './monotonic-clock.ts'
import { MIC_WAV, SYSTEM_WAV } from './wav.ts'

/** From so much sound it is told when it began. By the end of a long meeting the sound card's clock has run off. */
const TELLING_FRAMES = 30 * SAMPLE_RATE

/** Packets in a row from one start of capture and with the same channels. */
export interface AudioSegment {
  sample_start: number
  frame_count: number
  systemAvailable: boolean
  epoch: number
}

/** What a session's two WAV files hold. */
export interface AudioMetadata extends CapturedAudio {
  requested: boolean
  sampleRate: number
  micFile: string
  systemFile: string
  epochs: number[]
  clock: 'main_monotonic_ns'
  uncertainty: 'unknown'
  firstEstimatedStartMonotonicNs?: string
  /** When the sound really began. The first packet may have come late. */
  soundStartMonotonicNs?: string
  lastArrivalMonotonicNs?: string
  segments: AudioSegment[]
}

/** Sums packets up, as they come or as their journal is read again. */
export class AudioTally {
  packets = 0
  frames = 0
  firstEstimated: bigint | undefined
  #lastArrival: bigint | undefined
  readonly #segments: AudioSegment[] = []
  /** Of each start of capture, by its epoch. */
  readonly #starts = new Map<number, { frame: number; time: bigint }>()

  get lastEpoch(): number {
    return this.#segments.at(-1)?.epoch ?? 0
  }

  /** Whether a packet begins where the last one ended. */
  isNext({ fields }: JournalEntry): boolean {
    return fields.sequence === this.packets && fields.sample_start === this.frames
  }

  /** When the sound of a start of capture began. There has to be some. */
  startOf(epoch: number): bigint {
    return this.#starts.get(epoch)!.time
  }

  add(entry: JournalEntry): void {
    const { epoch, channels, sample_start, frame_count } = entry.fields
    const { estimated, arrival } = entry
    if (frame_count > 0) this.#noteStart(entry)
    this.packets++
    this.frames = sample_start + frame_count
    this.firstEstimated ??= estimated
    this.#lastArrival = arrival
    const systemAvailable = channels === 2
    const last = this.#segments.at(-1)
    if (last?.epoch === epoch && last.systemAvailable === systemAvailable) last.frame_count += frame_count
    else this.#segments.push({ sample_start, frame_count, systemAvailable, epoch })
  }

  /** For files in `folder` of the session that hold so many of the frames. */
  metadata({ folder = '', frames = this.frames, partial = false } = {}): AudioMetadata {
    const segments = this.#segments
      .filter(({ sample_start }) => sample_start < frames)
      .map((segment) => ({ ...segment, frame_count: Math.min(segment.frame_count, frames - segment.sample_start) }))
    return {
      requested: true,
      received: frames > 0,
      sampleRate: SAMPLE_RATE,
      frames,
      micFile: posix.join(folder, MIC_WAV),
      systemFile: posix.join(folder, SYSTEM_WAV),
      systemFrames: segments.reduce((sum, { systemAvailable, frame_count }) => sum + (systemAvailable ? frame_count : 0), 0),
      epochs: [...new Set(this.#segments.map(({ epoch }) => epoch))],
      clock: 'main_monotonic_ns',
      uncertainty: 'unknown',
      firstEstimatedStartMonotonicNs: this.firstEstimated?.toString(),
      soundStartMonotonicNs: this.#starts.values().next().value?.time.toString(),
      lastArrivalMonotonicNs: this.#lastArrival?.toString(),
      segments,
      partial
    }
  }

  /** Any packet can come late, most of all the first. The one that came soonest tells best when the sound began. */
  #noteStart({ fields: { epoch, sample_start }, estimated }: JournalEntry): void {
    const start = this.#starts.get(epoch) ?? { frame: sample_start, time: estimated }
    this.#starts.set(epoch, start)
    const framesBefore = sample_start - start.frame
    const time = estimated - (BigInt(framesBefore) * NS_PER_SECOND) / BigInt(SAMPLE_RATE)
    if (framesBefore < TELLING_FRAMES && time < start.time) start.time = time
  }
}
