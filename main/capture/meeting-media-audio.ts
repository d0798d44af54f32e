import { SAMPLE_RATE } from '../core/sound/pcm16.ts'

/** Longer chunks are not passed on. */
const MAX_AUDIO_CHUNK_BYTES = 1024 * 1024

/** A chunk of captured sound for the recorder of the meeting's video. */
export interface MeetingMediaAudioPacket {
  /** The receiver's own copy. */
  pcm16: Buffer
  channels: 1 | 2
  sampleRate: typeof SAMPLE_RATE
  /** When the chunk came from the devices, on the process's monotonic clock, in decimal digits. */
  arrivalMonotonicNs: string
  /** Counts the starts of capture: a new one may bring another number of channels. */
  epoch: number
}

type MeetingMediaAudioListener = (packet: MeetingMediaAudioPacket) => void

const listeners = new Set<MeetingMediaAudioListener>()

/** Passes every captured chunk to a listener until the answered function is called. */
export function subscribeMeetingMediaAudio(listener: MeetingMediaAudioListener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function publishMeetingMediaAudio(pcm16: Buffer, channels: 1 | 2, epoch: number, delayMs = 0): void {
  if (listeners.size === 0 || pcm16.length > MAX_AUDIO_CHUNK_BYTES) return
  const arrivalMonotonicNs = (process.hrtime.bigint() - BigInt(Math.round(delayMs * 1e6))).toString()
  for (const listener of listeners) {
    try {
      listener({ pcm16: Buffer.from(pcm16), channels, sampleRate: SAMPLE_RATE, arrivalMonotonicNs, epoch })
    } catch {
      // The recording must not suffer from whoever listens in; the video's recorder reports its own failures.
    }
  }
}
