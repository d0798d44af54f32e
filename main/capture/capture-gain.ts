import { DEFAULT_CAPTURE_GAIN, normalizeCaptureGain } from '#shared/recording/capture-gain.ts'
import { BYTES_PER_SAMPLE, samplesOf, toSample } from '../core/sound/pcm16.ts'

const UNITY_CAPTURE_GAIN = 1

let captureGain = DEFAULT_CAPTURE_GAIN

/** Sets how much louder everything is recorded, from the next chunk on. Without a sensible value it is the default again. */
export function setCaptureGain(value?: number | null): void {
  captureGain = normalizeCaptureGain(value) ?? DEFAULT_CAPTURE_GAIN
}

export function getCaptureGain(): number {
  return captureGain
}

/** The chunk with every sample multiplied by the gain; at gain 1 it is the chunk itself. */
export function applyCaptureGain(pcm: Buffer, gain = captureGain): Buffer {
  if (gain === UNITY_CAPTURE_GAIN) return pcm
  const samples = samplesOf(pcm)
  const louder = new Int16Array(Math.ceil(pcm.length / BYTES_PER_SAMPLE))
  for (let i = 0; i < samples.length; i++) louder[i] = toSample(samples[i]! * gain)
  const result = Buffer.from(louder.buffer, 0, pcm.length)
  if (pcm.length % BYTES_PER_SAMPLE) result[pcm.length - 1] = pcm[pcm.length - 1]!
  return result
}
