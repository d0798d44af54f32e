import type { AudioLevels } from '#shared/recording/recording-events.ts'
import { type MeterLevels, pcm16AudioLevelVariants } from '../audio-levels.ts'

/** Least time between two readings. */
const AUDIO_LEVEL_INTERVAL_MS = 80

/** How far a reading moves towards a louder and towards a quieter sound: it jumps up and sinks back. */
const smoothing = {
  rms: { attack: 0.65, release: 0.28 },
  peak: { attack: 0.9, release: 0.18 },
  db: { attack: 0.72, release: 0.24 }
}

export const SILENT_LEVELS: AudioLevels = { level: 0, rmsLevel: 0, peakLevel: 0, dbLevel: 0 }

/** Follows the microphone for the level meter of the page. */
export class LevelMeter {
  #smoothedAudioLevels: MeterLevels = { rms: 0, peak: 0, db: 0 }
  #lastAudioLevelEmittedAt = -Infinity

  /** Takes a chunk in, and answers the readings when the last ones are old enough. */
  read(pcm: Buffer, channels: 1 | 2): AudioLevels | undefined {
    const measured = pcm16AudioLevelVariants(pcm, channels)
    this.#smoothedAudioLevels = {
      rms: this.#smooth('rms', measured.rms),
      peak: this.#smooth('peak', measured.peak),
      db: this.#smooth('db', measured.db)
    }
    const now = performance.now()
    if (now - this.#lastAudioLevelEmittedAt < AUDIO_LEVEL_INTERVAL_MS) return undefined
    this.#lastAudioLevelEmittedAt = now
    const { rms, peak, db } = this.#smoothedAudioLevels
    return { level: rms, rmsLevel: rms, peakLevel: peak, dbLevel: db }
  }

  #smooth(reading: keyof MeterLevels, measured: number): number {
    const level = this.#smoothedAudioLevels[reading]
    const { attack, release } = smoothing[reading]
    return level + (measured > level ? attack : release) * (measured - level)
  }
}
