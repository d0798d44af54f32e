/*
 * Takes the sound of a run through the gain, the signal measurement and the level meter, then
 * gives it to the listeners of the capture events and to the meeting media audio. Mode, topology
 * and epoch stay fixed from the constructor on, while the meter and the signal window carry over
 * from chunk to chunk. `end` logs the last, possibly shorter, stretch of the window.
 */
import type { EventEmitter } from 'node:events'
import { type CaptureSelection, channelsForMode } from '#shared/recording/capture-mode.ts'
import { CAPTURE_EVENTS, type CaptureEventMap } from '../capture-events.ts'
import { applyCaptureGain, getCaptureGain } from '../capture-gain.ts'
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
  readonly #micSignal = new MicSignalWindow()

  constructor(events: EventEmitter<CaptureEventMap>, selection: CaptureSelection, epoch: number) {
    this.#events = events
    this.#selection = selection
    this.#epoch = epoch
  }

  /** Gives out a chunk in the format of the mode, made louder as the user wishes. Its end was heard so long ago. */
  emitAudio(pcm: Buffer, delayMs = 0): void {
    // Everything below works on the louder chunk, so the logged signal includes the gain, and the
    // gain is logged beside it.
    const chunk = applyCaptureGain(pcm)
    const channels = channelsForMode(this.#selection.mode)
    this.#observeMicSignal(chunk, channels)
    const levels = this.#meter.read(chunk, channels)
    if (levels) this.#events.emit(CAPTURE_EVENTS.AUDIO_LEVEL, levels)
    this.#events.emit(CAPTURE_EVENTS.AUDIO, chunk)
    publishMeetingMediaAudio(chunk, channels, this.#epoch, delayMs)
  }

  end(): void {
    this.#flushMicSignal('mic-signal-final')
  }

  #observeMicSignal(chunk: Buffer, channels: 1 | 2): void {
    try {
      this.#micSignal.add(chunk, channels)
    } catch (error) {
      return log.warn('Could not measure the mic signal: %s', error)
    }
    if (this.#micSignal.elapsedMs() >= MIC_SIGNAL_LOG_INTERVAL_MS) {
      // The summary has to be logged before the reset empties the window.
      this.#flushMicSignal('mic-signal')
      this.#micSignal.reset()
    }
  }

  #flushMicSignal(event: 'mic-signal' | 'mic-signal-final'): void {
    // A failure here ends in a warning, so it can neither hold back a chunk nor break off the end
    // of a run.
    try {
      logMicSignal(event, this.#micSignal.summarize(), { ...this.#selection, captureGain: getCaptureGain() })
    } catch (error) {
      log.warn('Could not log the mic signal: %s', error)
    }
  }
}
