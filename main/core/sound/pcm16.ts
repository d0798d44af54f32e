/*
 * The one audio format of the main process: signed 16-bit little-endian samples, 16 000 a second. With two channels, the
 * microphone's sample comes first in each frame and the computer's own sound second.
 */

export const SAMPLE_RATE = 16_000
export const BYTES_PER_SAMPLE = 2
/** Of one channel. */
export const BYTES_PER_MS = (SAMPLE_RATE * BYTES_PER_SAMPLE) / 1000

export const INT16_MIN = -32_768
const INT16_MAX = 32_767

/**
 * The whole samples of a buffer, without a copy where memory allows it: an array of 16-bit numbers has to begin at an even
 * address.
 */
export function samplesOf(pcm: Buffer): Int16Array {
  const count = pcm.length >> 1
  if (pcm.byteOffset % BYTES_PER_SAMPLE === 0) return new Int16Array(pcm.buffer, pcm.byteOffset, count)
  return new Int16Array(Uint8Array.from(pcm).buffer, 0, count)
}

/** The bytes of samples, without a copy. */
export function bytesOf(samples: Int16Array): Buffer {
  return Buffer.from(samples.buffer, samples.byteOffset, samples.byteLength)
}

/** The nearest number that a sample can hold; halves go up. */
export function toSample(value: number): number {
  return Math.max(INT16_MIN, Math.min(INT16_MAX, Math.round(value)))
}
