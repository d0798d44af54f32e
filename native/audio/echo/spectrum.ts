import FFT from 'fft.js'

/** Samples at 16 000 Hz that are worked on at a time: 16 ms. */
export const BLOCK = 256
/** A spectrum is that of two blocks. */
export const FRAME = 2 * BLOCK
/** The pitches of a spectrum, 31 Hz apart. */
export const PITCHES = BLOCK + 1

const fft = new FFT(FRAME)
const complex = new Float64Array(2 * FRAME)

/** For each pitch two numbers, the real and the imaginary one. Behind them is room that the inverse transform needs. */
export type Spectrum = Float64Array

export function newSpectrum(): Spectrum {
  return new Float64Array(2 * FRAME)
}

export function toSpectrum(frame: Float64Array, into: Spectrum): void {
  fft.realTransform(into, frame)
}

export function toFrame(spectrum: Spectrum, into: Float64Array): void {
  // Of a real signal, the upper half mirrors the lower one.
  for (let pitch = 1; pitch < BLOCK; pitch++) {
    spectrum[2 * (FRAME - pitch)] = spectrum[2 * pitch]!
    spectrum[2 * (FRAME - pitch) + 1] = -spectrum[2 * pitch + 1]!
  }
  fft.inverseTransform(complex, spectrum)
  for (let i = 0; i < FRAME; i++) into[i] = complex[2 * i]!
}

/** How strong a pitch is. */
export function powerAt(spectrum: Spectrum, pitch: number): number {
  return spectrum[2 * pitch]! ** 2 + spectrum[2 * pitch + 1]! ** 2
}
