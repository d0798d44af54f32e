import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import type { CaptureMode } from '#shared/recording/capture-mode.ts'
import type { AudioLevels } from '#shared/recording/recording-events.ts'

/** The name by which logs and events call a helper program that captures the computer's own sound. */
export type AudioHelperLabel = 'audio-capture' | 'audio-capture-win'

export interface SpeakerUnavailableEvent {
  method: 'process-tap' | 'screencapturekit' | AudioHelperLabel
  permission: SystemAudioPermissionDetail
  message: string
}

export interface SpeakerRecoveredEvent {
  method: 'process-tap' | AudioHelperLabel
  /** Which try succeeded, counted from 1. */
  attempt: number
}

export const CAPTURE_EVENTS = {
  AUDIO: 'capture:audio',
  AUDIO_LEVEL: 'capture:audio-level',
  MODE_CHANGE_REQUESTED: 'capture:mode-change-requested',
  ERROR: 'capture:error',
  SPEAKER_UNAVAILABLE: 'capture:speaker-unavailable',
  SPEAKER_RECOVERED: 'capture:speaker-recovered'
} as const

/** What the capture engine tells its owner. */
export interface CaptureEventMap {
  /** A chunk in the format of the current mode, its gain applied. */
  [CAPTURE_EVENTS.AUDIO]: [pcm: Buffer]
  [CAPTURE_EVENTS.AUDIO_LEVEL]: [levels: AudioLevels]
  /** The sound devices changed, so the owner should start capture again in this mode. */
  [CAPTURE_EVENTS.MODE_CHANGE_REQUESTED]: [request: { mode: CaptureMode }]
  /** The microphone failed. */
  [CAPTURE_EVENTS.ERROR]: [error: Error]
  [CAPTURE_EVENTS.SPEAKER_UNAVAILABLE]: [loss: SpeakerUnavailableEvent]
  [CAPTURE_EVENTS.SPEAKER_RECOVERED]: [recovery: SpeakerRecoveredEvent]
}
