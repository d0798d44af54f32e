/** How loud one channel of signed 16-bit samples is on average, in dB below the loudest possible; silence is -Infinity. */
export function loudness(pcm: Buffer, { channels = 1, channel = 0 } = {}): number {
  let sumSquares = 0
  let count = 0
  for (let byte = 2 * channel; byte + 2 <= pcm.length; byte += 2 * channels) {
    sumSquares += (pcm.readInt16LE(byte) / 32_768) ** 2
    count++
  }
  return 10 * Math.log10(sumSquares / count)
}
