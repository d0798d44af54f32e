import type { EventEmitter } from 'node:events'
import type { CaptureEventMap } from '../capture-events.ts'
import { applyCaptureGain, getCaptureGain } from '../capture-gain.ts'
import { type CaptureSelection, channelsForMode } from '../capture-mode.ts'
import { publishMeetingMediaAudio } from '../meeting-media-audio.ts'
import { logMicSignal } from '../mic-signal-log.ts'
import { MIC_SIGNAL_LOG_INTERVAL_MS, MicSignalWindow } from '../mic-signal-window.ts'
import { log } from './engine-log.ts'
import { LevelMeter } from './level-meter.ts'

/** The way out for the sound of one run of capture, whatever it comes from. */
export class CaptureOutput {
  readonly #events: EventEmitter<CaptureEventMap>
  readonly #selection: CaptureSelection
  readonly #epoch: number
  readonly #meter = new LevelMeter()
  readonly #signal = new MicSignalWindow()

  constructor(events: EventEmitter<CaptureEventMap>, selection: CaptureSelection, epoch: number) {
    this.#events = events
    this.#selection = selection
    this.#epoch = epoch
  }

  /** Gives out a chunk in the format of the mode, made louder as the user wishes. */
  send(pcm: Buffer): void {
    const chunk = applyCaptureGain(pcm)
    const channels = channelsForMode(this.#selection.mode)
    this.#signal.add(chunk, channels)
    if (this.#signal.elapsedMs() >= MIC_SIGNAL_LOG_INTERVAL_MS) {
      this.#logSignal('mic-signal')
      this.#signal.reset()
    }
    const levels = this.#meter.read(chunk, channels)
    if (levels) this.#events.emit('capture:audio-level', levels)
    this.#events.emit('capture:audio', chunk)
    publishMeetingMediaAudio(chunk, channels, this.#epoch)
  }

  end(): void {
    this.#logSignal('mic-signal-final')
  }

  #logSignal(event: 'mic-signal' | 'mic-signal-final'): void {
    try {
      logMicSignal(event, this.#signal.summarize(), { ...this.#selection, captureGain: getCaptureGain() })
    } catch (error) {
      log.warn('Could not log the mic signal: %s', error)
    }
  }
}
