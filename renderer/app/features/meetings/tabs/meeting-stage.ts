import type { Meeting } from '#packages/openapi-client/operations/index.ts'

export type MeetingState = 'unknown' | 'upcoming' | 'current' | 'past'
export type MeetingStage = 'before-during' | 'past-recorded' | 'past-unrecorded'

/** The steps in which the backend turns a recording into a summary. */
export const ANALYSIS_STAGES = ['transcribing', 'correcting_transcript', 'generating_summary', 'extracting_insights'] as const
export type AnalysisStage = (typeof ANALYSIS_STAGES)[number]

/** Where a meeting stands in time at this moment. */
export function determineMeetingState(meeting: Meeting | undefined): MeetingState {
  if (!meeting?.starts_at) return 'unknown'
  if (meeting.ended_at) return 'past'
  const now = Date.now()
  if (now < Date.parse(meeting.starts_at)) return 'upcoming'
  return !meeting.ends_at || now < Date.parse(meeting.ends_at) ? 'current' : 'past'
}

export function determineMeetingStage(state: MeetingState, hasTranscripts: boolean): MeetingStage {
  if (state === 'upcoming' || state === 'current') return 'before-during'
  return state === 'past' && hasTranscripts ? 'past-recorded' : 'past-unrecorded'
}

/** The step that the backend is working on; null while it is not analysing the meeting. */
export function getActiveAnalysisStage(meeting: Meeting | undefined): AnalysisStage | null {
  return meeting?.meeting_status === 'analyzing' ? getAnalysisStage(meeting) : null
}

function getAnalysisStage(meeting: Meeting): AnalysisStage | null {
  return ANALYSIS_STAGES.find((stage) => stage === meeting.analysis_stage) ?? null
}
