import FFT from 'fft.js'

/** Samples at 16 000 Hz that are worked on at a time: 16 ms. */
export const BLOCK = 256
/** A spectrum is that of two blocks. */
export const FRAME = 2 * BLOCK
/** The frequency bins of a spectrum, 31 Hz apart. */
export const BINS = BLOCK + 1

const fft = new FFT(FRAME)
const complex = new Float64Array(2 * FRAME)

/** For each frequency bin two numbers, the real and the imaginary one. Behind them is room that the inverse transform needs. */
export type Spectrum = Float64Array

export function newSpectrum(): Spectrum {
  return new Float64Array(2 * FRAME)
}

export function toSpectrum(frame: Float64Array, into: Spectrum): void {
  fft.realTransform(into, frame)
}

export function toFrame(spectrum: Spectrum, into: Float64Array): void {
  // Of a real signal, the upper half mirrors the lower one.
  for (let bin = 1; bin < BLOCK; bin++) {
    spectrum[2 * (FRAME - bin)] = spectrum[2 * bin]!
    spectrum[2 * (FRAME - bin) + 1] = -spectrum[2 * bin + 1]!
  }
  fft.inverseTransform(complex, spectrum)
  for (let i = 0; i < FRAME; i++) into[i] = complex[2 * i]!
}

/** The power of a frequency bin. */
export function powerAt(spectrum: Spectrum, bin: number): number {
  return spectrum[2 * bin]! ** 2 + spectrum[2 * bin + 1]! ** 2
}

/** The mean power of samples. */
export function powerOf(sound: Float64Array): number {
  let sum = 0
  for (const sample of sound) sum += sample ** 2
  return sum / sound.length
}
