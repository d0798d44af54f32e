import type { AudioTap, AudioTapConfig, AudioTapStartError } from '#native/audio/audio-module.ts'
import { logger } from '../core/log/logger.ts'
import { loadModule } from '../core/sound/audio-module.ts'
import { SAMPLE_RATE } from '../core/sound/pcm16.ts'

const log = logger.child({ service: 'AudioTap' })

/** One try to hear what the computer plays through a process tap. */
export class AudioTapSession {
  #tap: AudioTap | undefined
  #startError: AudioTapStartError | undefined

  /** Answers false when the start is refused at once; otherwise `onStarted` tells how it went. */
  start(config: Partial<AudioTapConfig>, onData: Parameters<AudioTap['start']>[1], onStarted: Parameters<AudioTap['start']>[2]): boolean {
    this.#startError = undefined
    const module = loadModule()
    if (!module) {
      log.error('Cannot start audio tap — native addon not available')
      this.#startError = { stage: 'addon_unavailable', status: 0 }
      return false
    }
    const tap = module.createAudioTap()
    const fullConfig = { excludePIDs: [], mute: false, sampleRate: SAMPLE_RATE, channels: 1, ...config }
    const { sampleRate, channels, excludePIDs } = fullConfig
    log.info('Starting Process Tap (requested rate=%d, ch=%d, exclude=%d PIDs)', sampleRate, channels, excludePIDs.length)
    // Held before it starts: the first callbacks may come during the start.
    this.#tap = tap
    if (tap.start(fullConfig, onData, onStarted)) return true

    this.#startError = tap.lastStartError?.() ?? { stage: 'unknown', status: 0 }
    log.error('Failed to start Process Tap at %s (OSStatus %d)', this.#startError.stage, this.#startError.status)
    this.#tap = undefined
    return false
  }

  stop(): void {
    if (!this.#tap) return
    this.#tap.stop()
    this.#tap = undefined
    log.info('Process Tap stopped')
  }

  isRunning(): boolean {
    return this.#tap?.isRunning() ?? false
  }

  lastStartError(): AudioTapStartError | undefined {
    return this.#startError
  }
}
