/** A sine wave of so many samples, as signed 16-bit sound with one channel. */
export function tone({ hz = 440, amplitude = 0.5, sampleRate = 16_000, samples = 16_000 } = {}): Buffer {
  return pcm(...Array.from({ length: samples }, (_, i) => Math.round(amplitude * 32_767 * Math.sin((2 * Math.PI * hz * i) / sampleRate))))
}

/** These samples as signed 16-bit sound. */
export function pcm(...samples: number[]): Buffer {
  return Buffer.from(Int16Array.from(samples).buffer)
}
