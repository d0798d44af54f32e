/*
 * Measures one channel of 16-bit sound over a window of time and judges whether it holds a signal.
 * Each added chunk feeds running totals, from which a summary computes peak, loudness and share of
 * zeros. A summary leaves the totals alone; the next window begins only with a reset.
 */
import { INT16_MIN, samplesOf } from '../core/sound/pcm16.ts'
import { toDbfs } from './audio-levels.ts'

/** How long the engine gathers before it logs a summary. */
export const MIC_SIGNAL_LOG_INTERVAL_MS = 60_000

const DIGITAL_SILENCE_ZERO_FRACTION = 0.99
const NEAR_SILENT_RMS_DBFS = -50

/** Tells a microphone that is muted or blocked from one in a quiet room. */
export type MicSignalVerdict = 'no-data' | 'digital-silence' | 'near-silent' | 'signal'

export interface MicSignalSummary {
  windowMs: number
  samples: number
  zeroFraction: number
  peakDbfs: number | undefined
  rmsDbfs: number | undefined
  verdict: MicSignalVerdict
}

/** Gathers what the microphone delivered over a while. */
export class MicSignalWindow {
  #samples = 0
  #zeroSamples = 0
  #sumSquares = 0
  #peak = 0
  #startedAt: number

  constructor(now = Date.now()) {
    this.#startedAt = now
  }

  /**
   * Samples of the channels alternate, so channel 1 of 2 reads the indexes 1, 3, 5 and so on. The
   * channel must be below the number of channels.
   */
  add(pcm: Buffer, channels: 1 | 2, channel = 0): void {
    const samples = samplesOf(pcm)
    for (let i = channel; i < samples.length; i += channels) {
      const magnitude = Math.abs(samples[i]!)
      if (magnitude === 0) this.#zeroSamples++
      this.#sumSquares += magnitude * magnitude
      if (magnitude > this.#peak) this.#peak = magnitude
      this.#samples++
    }
  }

  elapsedMs(now = Date.now()): number {
    return now - this.#startedAt
  }

  summarize(now = Date.now()): MicSignalSummary {
    const windowMs = this.elapsedMs(now)
    const samples = this.#samples
    // Without samples the divisions below would give NaN.
    if (samples === 0) return { windowMs, samples, zeroFraction: 0, peakDbfs: undefined, rmsDbfs: undefined, verdict: 'no-data' }

    const zeroFraction = this.#zeroSamples / samples
    const rmsDbfs = toDbfs(Math.sqrt(this.#sumSquares / samples) / -INT16_MIN)
    return {
      windowMs,
      samples,
      zeroFraction: Math.round(zeroFraction * 1000) / 1000,
      peakDbfs: toDbfs(this.#peak / -INT16_MIN),
      rmsDbfs,
      verdict: verdictOf(zeroFraction, rmsDbfs)
    }
  }

  reset(now = Date.now()): void {
    this.#samples = 0
    this.#zeroSamples = 0
    this.#sumSquares = 0
    this.#peak = 0
    this.#startedAt = now
  }
}

/**
 * Zeros are judged first, so a loud click among 99% zeros is still digital silence. The fraction
 * comes unrounded: 0.9896 is reported as 0.99 but stays below the limit.
 */
function verdictOf(zeroFraction: number, rmsDbfs: number | undefined): MicSignalVerdict {
  if (zeroFraction >= DIGITAL_SILENCE_ZERO_FRACTION) return 'digital-silence'
  return rmsDbfs === undefined || rmsDbfs < NEAR_SILENT_RMS_DBFS ? 'near-silent' : 'signal'
}
