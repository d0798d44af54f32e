import type { EventEmitter } from 'node:events'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import type { AudioCaptureDiagnostics, ProcessTapFailure } from '#shared/recording/recording-diagnostics.ts'
import { CAPTURE_EVENTS, type CaptureEventMap, type SpeakerRecoveredEvent, type SpeakerUnavailableEvent } from '../capture-events.ts'
import type { SystemAudioMethod } from '../../core/sound/system-audio-method.ts'

/** Tells the permission for the computer's own sound as it is now. The user can give or take it in the middle of a recording. */
export type GetSystemAudioPermissionDetail = () => SystemAudioPermissionDetail | Promise<SystemAudioPermissionDetail>

/** How the computer's own sound fares in one recording, over all runs of capture. */
export class SystemAudioStatus {
  systemAudioMethod: SystemAudioMethod = 'none'
  /** Active while the sound flows. */
  state: AudioCaptureDiagnostics['systemAudio']['state'] = 'off'
  /** As it was when last asked for. */
  permission: SystemAudioPermissionDetail | undefined
  processTapAttempts = 0
  lastProcessTapFailure: ProcessTapFailure | undefined
  systemAudioRespawns = 0
  /** The owner was told of a loss and of no recovery since. */
  #speakerUnavailableAnnounced = false
  readonly #events: EventEmitter<CaptureEventMap>
  readonly #getPermission: GetSystemAudioPermissionDetail

  constructor(events: EventEmitter<CaptureEventMap>, getPermission: GetSystemAudioPermissionDetail) {
    this.#events = events
    this.#getPermission = getPermission
  }

  async currentSystemAudioPermission(): Promise<SystemAudioPermissionDetail> {
    return (this.permission = await this.#getPermission())
  }

  /** Tells the owner that the sound is lost, unless it knows. */
  tellLoss(loss: SpeakerUnavailableEvent): void {
    if (!this.#speakerUnavailableAnnounced) this.tellRefusal(loss)
    this.#speakerUnavailableAnnounced = true
  }

  /** Tells the owner each time that the sound may not be captured. No recovery will follow. */
  tellRefusal(refusal: SpeakerUnavailableEvent): void {
    this.#events.emit(CAPTURE_EVENTS.SPEAKER_UNAVAILABLE, refusal)
  }

  /** Tells the owner that the sound is back, if it knows of a loss. */
  tellRecovery(recovery: SpeakerRecoveredEvent): void {
    if (!this.#speakerUnavailableAnnounced) return
    this.#speakerUnavailableAnnounced = false
    this.#events.emit(CAPTURE_EVENTS.SPEAKER_RECOVERED, recovery)
  }
}
