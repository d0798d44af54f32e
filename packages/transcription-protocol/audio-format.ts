/** All audio is raw PCM: signed 16-bit little-endian samples, interleaved when there are two channels. */
export const AUDIO_ENCODING = 'pcm_s16le'
export const AUDIO_SAMPLE_RATE_HZ = 16_000
export const BYTES_PER_SAMPLE = 2

/** Two channels are the microphone and, beside it, the computer's own sound. */
export type ChannelCount = 1 | 2

/** What kinds of recording there are, with the most channels that each may send. */
export const PROFILE_CHANNELS = { desktop_meeting: 2, mobile_meeting: 1 } as const

/** One sample of every channel. */
export function bytesPerSampleFrame(channels: ChannelCount): number {
  return channels * BYTES_PER_SAMPLE
}

export function sourceAudioBytesPerMs(channels: ChannelCount): number {
  return (AUDIO_SAMPLE_RATE_HZ / 1000) * bytesPerSampleFrame(channels)
}

/** How long a piece of audio lasts, with fractions of a millisecond. */
export function audioDurationMs(byteLength: number, channels: ChannelCount): number {
  return byteLength / sourceAudioBytesPerMs(channels)
}
