import type { EventEmitter } from 'node:events'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import type { AudioCaptureDiagnostics, ProcessTapFailure } from '#shared/recording/recording-diagnostics.ts'
import type { CaptureEventMap, SpeakerRecoveredEvent, SpeakerUnavailableEvent } from '../capture-events.ts'
import type { SystemAudioMethod } from '../../core/sound/system-audio-method.ts'
import type { GetSystemAudioPermissionDetail } from '../capture-selection.ts'

/** How the computer's own sound fares in one recording, over all runs of capture. */
export class SystemAudioStatus {
  method: SystemAudioMethod = 'none'
  state: AudioCaptureDiagnostics['systemAudio']['state'] = 'off'
  isFlowing = false
  /** As it was when last asked for. */
  permission: SystemAudioPermissionDetail | undefined
  processTapAttempts = 0
  lastProcessTapFailure: ProcessTapFailure | undefined
  helperRespawns = 0
  /** The owner was told of a loss and of no recovery since. */
  #isLossTold = false
  readonly #events: EventEmitter<CaptureEventMap>
  readonly #getPermission: GetSystemAudioPermissionDetail

  constructor(events: EventEmitter<CaptureEventMap>, getPermission: GetSystemAudioPermissionDetail) {
    this.#events = events
    this.#getPermission = getPermission
  }

  readPermission(): SystemAudioPermissionDetail {
    return (this.permission = this.#getPermission())
  }

  /** Tells the owner that the sound is lost, unless it knows. */
  tellLoss(loss: SpeakerUnavailableEvent): void {
    if (!this.#isLossTold) this.tellRefusal(loss)
    this.#isLossTold = true
  }

  /** Tells the owner each time that the sound may not be captured. No recovery will follow. */
  tellRefusal(refusal: SpeakerUnavailableEvent): void {
    this.#events.emit('capture:speaker-unavailable', refusal)
  }

  /** Tells the owner that the sound is back, if it knows of a loss. */
  tellRecovery(recovery: SpeakerRecoveredEvent): void {
    if (!this.#isLossTold) return
    this.#isLossTold = false
    this.#events.emit('capture:speaker-recovered', recovery)
  }
}
