import { LinearPcm16Resampler } from '../linear-pcm16-resampler.ts'
import { BYTES_PER_MS, BYTES_PER_SAMPLE, bytesOf, SAMPLE_RATE, samplesOf } from '../../core/sound/pcm16.ts'
import { SampleQueue } from './sample-queue.ts'

/** Most bytes held back of either source; of more, only the newest are kept. */
const HIGH_WATER_MARK = 512 * 1024

/** So many samples of the end are given out at a time. */
const MOST_AT_ONCE = 4 * SAMPLE_RATE

/** May always wait, since chunks come unevenly. */
const RESERVE = 0.04 * SAMPLE_RATE
/** Late sound goes faster by one part in this many until it has caught up: a voice is a semitone higher for a moment. */
const CATCH_UP_PART = 16

/**
 * Joins the microphone and the computer's own sound to two channels. The microphone is the clock: with each of its chunks goes as
 * much of the other sound as it is long, silence where that is missing.
 */
export class Interleaver {
  readonly #systemAudio = new SampleQueue(HIGH_WATER_MARK / BYTES_PER_SAMPLE)
  #hasBegun = false
  /** So many samples of the microphone have come whose chunks are still to be interleaved. What belongs to them isn't late. */
  #announced = 0
  /** How many samples waited all the time lately. Those that wait only for a moment are just early. */
  #alwaysWaiting = 0

  /** How much of the computer's own sound waits for the microphone. */
  get backlogMs(): number {
    return Math.round((this.#surplus * BYTES_PER_SAMPLE) / BYTES_PER_MS)
  }

  /** How late the computer's own sound stands beside the microphone's for good. What is later than that catches up. */
  get lagMs(): number {
    return (Math.min(this.#alwaysWaiting, RESERVE) * BYTES_PER_SAMPLE) / BYTES_PER_MS
  }

  get #surplus(): number {
    return Math.max(0, this.#systemAudio.length - this.#announced)
  }

  addSystemAudio(pcm: Buffer): void {
    this.#systemAudio.add(samplesOf(pcm))
  }

  /** A chunk of the microphone has come and will be interleaved in its turn. */
  announce(microphone: Buffer): void {
    this.#announced += microphone.length / BYTES_PER_SAMPLE
  }

  /** Answers both channels for a chunk of the microphone. */
  interleave(microphone: Buffer): Buffer {
    const samples = samplesOf(microphone.subarray(-HIGH_WATER_MARK))
    const count = samples.length
    this.#announced = Math.max(0, this.#announced - microphone.length / BYTES_PER_SAMPLE)
    // What was heard before the microphone was open would keep this side late for the whole recording.
    if (!this.#hasBegun) this.#systemAudio.drop(this.#surplus - count)
    this.#hasBegun = true

    const systemAudio = this.#takeSystemAudio(count)
    const frames = new Int16Array(2 * count)
    for (let i = 0; i < count; i++) {
      frames[2 * i] = samples[i]!
      frames[2 * i + 1] = systemAudio[i] ?? 0
    }
    return bytesOf(frames)
  }

  /** What the computer has played until the end of the recording, beside silence: a few seconds at a time, and then nothing. */
  end(): Buffer {
    return this.interleave(Buffer.alloc(this.#hasBegun ? Math.min(this.#systemAudio.length, MOST_AT_ONCE) * BYTES_PER_SAMPLE : 0))
  }

  /**
   * As much as is wanted, if there is enough. The two sounds come by clocks of their own, which drift apart by seconds in a long
   * meeting, so of late sound a little more is taken and squeezed into that time.
   */
  #takeSystemAudio(count: number): Int16Array {
    const most = Math.ceil(count / CATCH_UP_PART)
    const surplus = Math.max(0, Math.min(most, this.#alwaysWaiting - RESERVE))
    const samples = this.#systemAudio.take(count + surplus)
    this.#alwaysWaiting = Math.min(this.#surplus, this.#alwaysWaiting + most)
    return surplus > 0 ? samplesOf(new LinearPcm16Resampler(count + surplus, count).process(bytesOf(samples))) : samples
  }
}
