import type { EventEmitter } from 'node:events'
import type { AudioCaptureDiagnostics } from '#shared/recording/recording-diagnostics.ts'
import type { CaptureEventMap } from '../capture/capture-events.ts'
import type { CaptureMode } from '../capture/capture-mode.ts'

/** What a recording uses of audio capture. */
export interface CaptureEngine extends EventEmitter<CaptureEventMap> {
  isActive(): boolean
  configureEchoCancellation(isEnabled: boolean, options: { sameDeviceBypass: boolean; stockConfig: boolean }): void
  start(mode: CaptureMode): void
  /** Pauses capture; the engine goes on watching the sound devices. */
  stopCapture(): void
  stop(): void
  /** From now on a change of the sound devices asks for a new mode, whenever the function says that it may. */
  watchForModeChanges(isEligible: () => boolean): void
  /** How much of the computer's own sound waits for the microphone to catch up. */
  speakerBacklogMs(): number
  captureDiagnostics(): AudioCaptureDiagnostics
}
