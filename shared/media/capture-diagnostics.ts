import type { RecordingFormat } from './meeting-recording.ts'

export const VIDEO_RESOLUTIONS = ['2160p', '1080p', '720p'] as const

export type VideoResolution = (typeof VIDEO_RESOLUTIONS)[number]

/** The most that the main process takes in these records: numbers, and lengths of texts. */
export const DIAGNOSTIC_BOUNDS = { pixels: 100_000, frameRate: 1000, bitsPerSecond: 1e9, name: 120, message: 1000, mimeType: 160 }

export interface VideoTrackSettings {
  width?: number
  height?: number
  frameRate?: number
}

/** How a capture's source and output were set up, told by the page when the video has started. */
export interface MeetingMediaVideoDiagnostics {
  schemaVersion: 1
  requestedResolution: VideoResolution
  activeResolution: VideoResolution
  captureConstraints: { widthMax: number; heightMax: number; frameRateMax: number }
  acquiredTrack: VideoTrackSettings
  sizedTrack: VideoTrackSettings
  outputTrack: VideoTrackSettings
  outputTarget: { width: number; height: number; frameRate: number }
  requestedMimeType: string
  actualMimeType: string
  requestedVideoBitsPerSecond?: number
  actualVideoBitsPerSecond?: number
  firstSourceFrame?: { width: number; height: number; drawWidth: number; drawHeight: number; scale: number; upscaled: boolean }
}

/** Why the page's recorder failed. */
export interface RecorderDiagnostic {
  name: string
  message: string
  captureState: 'inactive' | 'recording' | 'paused' | 'unknown'
  selectedFormat: RecordingFormat
  requestedMimeType: string
  actualMimeType: string
  trackReadyState: 'live' | 'ended' | 'unknown'
  videoTrackSettings: VideoTrackSettings
}
