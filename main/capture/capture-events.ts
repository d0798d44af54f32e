import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import type { CaptureMode } from './capture-mode.ts'

/** The name by which logs and events call a helper program that captures the computer's own sound. */
export type AudioHelperLabel = 'audio-capture' | 'audio-capture-win'

/** Smoothed readings of the microphone, each from 0 to 1. */
export interface AudioLevelEvent {
  /** Always the same as `rmsLevel`. */
  level: number
  rmsLevel: number
  peakLevel: number
  dbLevel: number
}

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

/** What the capture engine tells its owner. */
export interface CaptureEventMap {
  /** A chunk in the format of the current mode, its gain applied. */
  'capture:audio': [pcm: Buffer]
  'capture:audio-level': [levels: AudioLevelEvent]
  /** The sound devices changed, so the owner should start capture again in this mode. */
  'capture:mode-change-requested': [request: { mode: CaptureMode }]
  /** The microphone failed. */
  'capture:error': [error: Error]
  'capture:speaker-unavailable': [loss: SpeakerUnavailableEvent]
  'capture:speaker-recovered': [recovery: SpeakerRecoveredEvent]
}
