import type { EchoCancelledCapture, EchoCancelledCaptureConfig } from '#native/audio/audio-module.ts'
import { ask } from '../core/sound/audio-module.ts'
import { normalizeEchoCancellerStats, type EchoCancellerStats } from './echo-canceller-stats.ts'

export interface EchoCancelledCaptureCallbacks {
  /** Chunks with both channels, in the format of the app. */
  onAudio: (chunk: Buffer) => void
  onStarted: (isStarted: boolean, failure?: string) => void
  onError: (failure: string) => void
  /** The session has given back its devices. */
  onStopped: () => void
}

/** The microphone and the computer's own sound in one, the second taken out of the first. */
export class EchoCancelledCaptureSession {
  readonly #capture: EchoCancelledCapture

  private constructor(capture: EchoCancelledCapture) {
    this.#capture = capture
  }

  /** A session that is not started yet, if this machine can have one. */
  static create(): EchoCancelledCaptureSession | undefined {
    const capture = ask((module) => module.createEchoCancelledCapture?.(), 'Failed to create echo-cancelled capture: %s')
    return capture && new EchoCancelledCaptureSession(capture)
  }

  /** Answers whether the start was scheduled. */
  start(config: EchoCancelledCaptureConfig, { onAudio, onStarted, onError, onStopped }: EchoCancelledCaptureCallbacks): boolean {
    return this.#capture.start(config, onAudio, onStarted, onError, onStopped)
  }

  /** Answers whether something has to end yet, of which `onStopped` tells. */
  stop(): boolean {
    return this.#capture.stop()
  }

  setBypass(isBypassed: boolean): void {
    this.#capture.setBypass(isBypassed)
  }

  stats(): EchoCancellerStats {
    return normalizeEchoCancellerStats(this.#capture.getStats())
  }

  inputDeviceId(): number {
    return this.#capture.getInputDeviceId()
  }
}
