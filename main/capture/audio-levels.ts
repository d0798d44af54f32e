import { BYTES_PER_SAMPLE, INT16_MIN, samplesOf } from '../core/sound/pcm16.ts'

const AUDIO_NOISE_FLOOR = 0.002
const AUDIO_SPEECH_RANGE = 0.035
const AUDIO_PEAK_NOISE_FLOOR = 0.006
const AUDIO_PEAK_SPEECH_RANGE = 0.12
const AUDIO_DB_FLOOR = -60
const AUDIO_DB_CEILING = -18

/** How loud a sound is, as fractions of what a sample can hold. */
export interface SignalLevels {
  rms: number
  peak: number
}

/** Three readings of one sound, each made for a meter that goes from 0 to 1. */
export interface MeterLevels {
  rms: number
  peak: number
  db: number
}

/** Measures one channel of a chunk. */
export function pcm16SignalLevels(pcm: Buffer, channels: 1 | 2, channel = 0): SignalLevels {
  if (pcm.length < channels * BYTES_PER_SAMPLE || channel >= channels) return { rms: 0, peak: 0 }
  const samples = samplesOf(pcm)
  let sumSquares = 0
  let peak = 0
  let count = 0
  for (let i = channel; i < samples.length; i += channels) {
    const magnitude = Math.abs(samples[i]!)
    sumSquares += magnitude * magnitude
    if (magnitude > peak) peak = magnitude
    count++
  }
  return { rms: Math.sqrt(sumSquares / count) / -INT16_MIN, peak: peak / -INT16_MIN }
}

/** Measures one channel of a chunk for the level meter of the page, whose range is that of speech. */
export function pcm16AudioLevelVariants(pcm: Buffer, channels: 1 | 2, channel = 0): MeterLevels {
  const { rms, peak } = pcm16SignalLevels(pcm, channels, channel)
  return {
    rms: normalizeRange(rms, AUDIO_NOISE_FLOOR, AUDIO_SPEECH_RANGE),
    peak: normalizeRange(peak, AUDIO_PEAK_NOISE_FLOOR, AUDIO_PEAK_SPEECH_RANGE),
    db: normalizeRange(20 * Math.log10(rms), AUDIO_DB_FLOOR, AUDIO_DB_CEILING - AUDIO_DB_FLOOR)
  }
}

/** A fraction of full scale in decibels, to one decimal; silence has none. */
export function toDbfs(value: number): number | undefined {
  return value > 0 ? Math.round(200 * Math.log10(value)) / 10 : undefined
}

function normalizeRange(value: number, floor: number, range: number): number {
  return clampLevel((value - floor) / range)
}

function clampLevel(level: number): number {
  return Math.max(0, Math.min(1, level))
}
