import type { RecordingAutoStopReason } from '../recording/recording-state.ts'

/** Asks for a notice that a recording has ended, unless the meeting is taken up again within the delay. */
export interface MeetingClosedNotice {
  meetingId: string
  meetingTitle: string
  delayMs: number
  reason?: RecordingAutoStopReason
}
