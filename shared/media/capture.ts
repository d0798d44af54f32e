import type { VideoResolution } from './capture-diagnostics.ts'
import type { MeetingMediaPlayback, RecordingFormat } from './meeting-recording.ts'

export interface CaptureStartOptions {
  sourceId: string
  includeAudio?: boolean
  meetingId?: string
  format?: RecordingFormat
}

export interface CaptureStartResult {
  /** The folder that takes the recording. */
  root: string
  sessionId: string
  recordingId: string
  createdAt: string
  format: RecordingFormat
  meetingId?: string
}

/** When the page got a frame of the video. */
export interface VideoTimestamp {
  /** The frame's own time, in microseconds. */
  timestampUs: number
  /** Milliseconds since the epoch. */
  arrivalMs: number
  sequence: number
}

export const STOP_REASONS = [
  'user',
  'meeting-ended',
  'page-left',
  'queue-overflow',
  'write-error',
  'recorder-error',
  'start-error',
  'source-ended',
  'source-closed'
] as const

export type MeetingMediaStopReason = (typeof STOP_REASONS)[number]

export interface CaptureResult {
  root: string
  /** Something of the recording is missing. */
  partial: boolean
  recordingId: string
  createdAt: string
  format: RecordingFormat
  videoBytes: number
  meetingId?: string
  /** Present when the meeting's sound was asked for. */
  audio?: CapturedAudio
}

export interface CapturedAudio {
  received: boolean
  frames: number
  /** How many of the frames also hold the computer's own sound. */
  systemFrames: number
  partial: boolean
}

/** A capture that waits for its page to come back from a reload. */
export interface ResumableCapture {
  sessionId: string
  sourceId: string
  format: RecordingFormat
  meetingId?: string
  resolution?: VideoResolution
  requestedResolution?: VideoResolution
}

/** What became of a capture or of its export, told to the page that owns it. */
export type MeetingMediaEvent =
  /** With `cannotWrite` the disk has ended the capture. */
  | { type: 'stopping'; sessionId: string; cannotWrite?: true }
  | ({ type: 'stopped'; sessionId: string } & CaptureResult)
  | { type: 'error'; sessionId: string; message: string }
  | { type: 'playback-ready'; sessionId: string; meetingId?: string; playback: MeetingMediaPlayback }
