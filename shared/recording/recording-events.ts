import type { RealtimeTranscriptEvent, TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'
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
  /** The recording is over already, and only writes down what was said. */
  isOver?: boolean
}

export interface RecordingEndingEvent {
  windowId: string
  /** Whose recording ends with this. Null when it was over before and is only written down, or goes on after the next sign-in. */
  endedMeetingId: string | null
}

/**
 * What a recording can lack. What was said lacks a meeting when the backend refuses to make or to record it, and its turn while a colleague
 * records the meeting.
 */
export const RECORDING_NEEDS = ['connection', 'microphone', 'sign-in', 'meeting', 'turn'] as const
export type RecordingNeed = (typeof RECORDING_NEEDS)[number]

/** What there is of a recording: nothing was heard for it yet, it is still only sound, or some of it is written down. */
export type RecordedSoFar = 'nothing' | 'sound' | 'text'

/** A recording has ended though nobody wanted it to, or could not start. */
export interface RecordingInterruption {
  meetingId: string | null
  meetingTitle?: string | null
  /** The recording goes on by itself as soon as this is back; null when that is left to the user. */
  waitsFor: RecordingNeed | null
  recorded: RecordedSoFar
  /** Nothing more is heard for it, and only what was said before has still to be written down. */
  isOver?: boolean
}

/** Whether what is said is heard and kept, though it is not written down yet. */
export function isHeardMeanwhile({ waitsFor, isOver }: RecordingInterruption): boolean {
  return !isOver && waitsFor === 'connection'
}

/** A recording that the user wants. */
export interface WantedRecording {
  /** Or the route id of a note that has no meeting yet. */
  meetingId: string
  meetingTitle: string | null
  mode: RecordingMode
}

export interface PressedRecording extends WantedRecording {
  /** In milliseconds since the epoch. The main process may stand still, and learn of it later. */
  pressedAt: number
}

/** The user wants it no more, or whichever has the microphone. */
export interface StoppedRecording extends Pick<PressedRecording, 'pressedAt'> {
  meetingId?: string | undefined
}

/** Nothing more is heard for a recording that was not being written down. */
export interface UnwantedRecording extends Pick<WantedRecording, 'meetingId' | 'meetingTitle'> {
  /** Its user has stopped it, or why it has ended by itself. */
  reason: 'stop' | RecordingAutoStopReason
  /** Its microphone was open until then. */
  wasHeard: boolean
}

/** The recording to go on with. */
export interface RecordingResumption extends WantedRecording, Pick<RecordingInterruption, 'isOver'> {
  /** The session to go on with, if it is still open. */
  sessionId?: string | undefined
  /** Whether it had no microphone meanwhile, though it may have had one since. */
  wasMute?: boolean
}

/** A wanted recording that could not start, and what it lacked, where that is known: null when the backend refuses it. */
export interface FailedRecordingStart {
  meetingId: string
  lacked?: RecordingNeed | null | undefined
}

/** Where a finished sentence belongs. With this the page can save it whenever it gets it, whatever is being recorded by then. */
export interface SpeechOrigin {
  /** By this the page acknowledges it: its window, or one made up for a sentence without. */
  receipt: TranscriptWindowIdentity
  windowId: string
  meetingId: string | null
  /** As it was when the recording began. */
  meetingTitle: string | null
  /** When the recording began, in milliseconds since the epoch. */
  startedAt: number
  /** Null when the page never named one. */
  sessionId: string | null
  /** So far into the recording its session began, from which the backend counts the times of the sentences. */
  sessionBeganMs: number
  /** The sentence's number in its session, from 1. */
  position: number
  /** The app ended before the recording's speech was saved, so nobody else will end its session. */
  isAbandoned: boolean
  /** The sentence outlives the end of the app. */
  isOnDisk: boolean
}

export interface RecordingTranscriptEvent extends RealtimeTranscriptEvent {
  /** Every final of a recording has one. */
  origin?: SpeechOrigin
}

export interface RecordingAutoStoppedEvent extends RecordingReference {
  reason: RecordingAutoStopReason
  /** The recording was over before, and has only written down what was said. That it ended is no news to its user. */
  isOver?: boolean
}

export interface RecordingErrorEvent {
  type: 'recording-start-failed' | 'recording-stop-failed' | 'gateway-stream-failed' | 'gateway-finalize-failed'
  message: string
  windowId?: string | null
}

/** Smoothed readings of the microphone for the page's meters, each from 0 to 1. */
export interface AudioLevels {
  /** Always the same as `rmsLevel`. */
  level: number
  rmsLevel: number
  peakLevel: number
  dbLevel: number
}
