import type { RecordingNeed, WantedRecording } from '#shared/recording/recording-events.ts'
import type { RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import type { Hearing } from '../transcription/hearing.ts'
import type { RecordingWatch } from './recording-watch.ts'

/** A recording that is wanted and does not run, or what was said for it. */
export interface AwaitedRecording {
  readonly recording: WantedRecording
  /** The route id of its note, by which the page may still call it. */
  noteId?: string | undefined
  /** Whether something of it was recorded before. */
  readonly hasBegun: boolean
  /** Whose recording it is. */
  readonly account: string
  /** Undefined for as long as the page seems to get on with its start. */
  waitsFor?: RecordingNeed | undefined
  /** The microphone and what was said. */
  hearing?: Hearing | undefined
  /** Why nothing more is heard for it. */
  end?: 'stop' | RecordingAutoStopReason
  /** That of the recording whose end this is, or which it goes on with. There its sentences can be dated right. */
  readonly session?: { id: string; beganAt: number; sentenceCount: number } | undefined
  /** The page was asked to have it written down, and has not done so yet. */
  wasAsked?: boolean
  /** Where it was heard ahead, or is to go on. */
  readonly watch?: RecordingWatch
  /** Until then the microphone that delivered nothing counts as missing. */
  muteUntil: number
  /** Since when there is no microphone. */
  muteSince?: number | undefined
  nextLook?: NodeJS.Timeout
}

export function isOfMeeting({ recording, noteId }: AwaitedRecording, meetingId: string | null): boolean {
  return recording.meetingId === meetingId || (noteId !== undefined && noteId === meetingId)
}

export function hasWords({ hearing }: AwaitedRecording): boolean {
  return hearing !== undefined && !hearing.log.isEmpty
}
