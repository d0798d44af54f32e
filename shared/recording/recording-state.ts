export const RECORDING_MODES = ['adhoc', 'calendar_event'] as const
export type RecordingMode = (typeof RECORDING_MODES)[number]

export const RECORDING_AUTO_STOP_REASONS = ['max_duration', 'silence', 'calendar_end', 'meeting_closed', 'session_expired'] as const
export type RecordingAutoStopReason = (typeof RECORDING_AUTO_STOP_REASONS)[number]

/** How a start fails that the user has withdrawn. */
export const START_WITHDRAWN_MESSAGE = 'The recording was stopped before it had started'

/** So long a sign-out waits for a recording, which can have minutes of an outage to write down and to save. */
export const RECORDING_END_LIMIT_MS = 80_000

export interface RecordingStartRequest {
  /** Null while the backend does not know the meeting yet. */
  meetingId: string | null
  mode: RecordingMode
  /** Names and words that the transcription should know. */
  keyterms?: string[]
  meetingTitle?: string
  /** The page's local meeting session, to which the speech is saved. */
  sessionId?: string
}

export interface RecordingState {
  isRecording: boolean
  /** Nothing is heard for it, and only what was said before is written down. */
  isOver: boolean
  /** The last recording broke off and goes on by itself as soon as it can. */
  isInterrupted: boolean
  currentWindowId: string | null
  /** Milliseconds since the epoch. */
  startedAt: number | null
  currentMeetingId: string | null
  /** This and the session stay after a recording until the page has taken its last events. */
  recordingMode: RecordingMode | null
  sessionId: string | null
  /** The highest provider epoch of each stream and track. */
  epochWatermarks: Record<string, number>
  isTranscriptQuiet: boolean
  /** The transcription has no connection. */
  isReconnecting: boolean
}

export const NO_RECORDING: RecordingState = {
  isRecording: false,
  isOver: false,
  isInterrupted: false,
  currentWindowId: null,
  startedAt: null,
  currentMeetingId: null,
  recordingMode: null,
  sessionId: null,
  epochWatermarks: {},
  isTranscriptQuiet: false,
  isReconnecting: false
}
