import type { RecordingAutoStopReason, RecordingMode } from './recording-state.ts'

/** Which recording an event is about. */
export interface RecordingReference {
  windowId: string | null
  meetingId: string | null
  meetingTitle: string | null
}

export interface RecordingStartedEvent extends RecordingReference {
  windowId: string
  /** Milliseconds since the epoch. */
  startedAt: number
  recordingMode: RecordingMode
  sessionId: string | null
}

export interface RecordingAutoStoppedEvent extends RecordingReference {
  reason: RecordingAutoStopReason
}

export interface RecordingErrorEvent {
  type: 'recording-start-failed' | 'recording-stop-failed' | 'gateway-stream-failed' | 'gateway-finalize-failed'
  message: string
  windowId?: string | null
}

/** The meters of the page, each from 0 to 1. */
export interface AudioLevels {
  level: number
  rmsLevel: number
  peakLevel: number
  dbLevel: number
}
