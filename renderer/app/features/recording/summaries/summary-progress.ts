import {
  getMeetingSummaryRevision,
  getMeetingSummaryUpdatedAt,
  hasGeneratedMeetingSummary,
  type NoteViews
} from '../../meeting-records/summary-view.ts'
import type { SummaryGenerationRequest } from './summary-generation-store.ts'

/** Whether the summary that was asked for is there. The revision tells so even when the backend's clock is behind. */
export function hasCompletedSummaryGeneration(noteViews: NoteViews, request: SummaryGenerationRequest | null | undefined): boolean {
  if (!request || !hasGeneratedMeetingSummary(noteViews)) return false
  const { requestedAt, baselineRevision } = request
  const isNewRevision = baselineRevision !== undefined && getMeetingSummaryRevision(noteViews) !== baselineRevision
  return isNewRevision || Date.parse(getMeetingSummaryUpdatedAt(noteViews) ?? '') >= requestedAt
}

/** Whether the summary is shown as being written. */
export function shouldShowSummaryLoading(summary: {
  hasGeneratedSummary: boolean
  hasLoadedSummaryState: boolean
  isGenerationRequested: boolean
  hasCompletedRequestedSummary: boolean
  isMeetingAnalyzing: boolean
}): boolean {
  if (summary.isMeetingAnalyzing) return !summary.hasGeneratedSummary
  return summary.isGenerationRequested && summary.hasLoadedSummaryState && !summary.hasCompletedRequestedSummary
}

/** How often a meeting's page looks for the summary; false when none is to be expected. */
export function getSummaryPollingIntervalMs(meeting: {
  noteViews: NoteViews
  summaryRequest: SummaryGenerationRequest | null | undefined
  isMeetingAnalyzing: boolean
  isMeetingRecorded: boolean
}): number | false {
  const { noteViews, summaryRequest } = meeting
  if (summaryRequest) return hasCompletedSummaryGeneration(noteViews, summaryRequest) ? false : 1000
  if (meeting.isMeetingAnalyzing) return 3000
  if (hasGeneratedMeetingSummary(noteViews)) return false
  if (!noteViews) return 3000
  return meeting.isMeetingRecorded ? 5000 : false
}

/** What the dock offers to do about a meeting's summary. */
export function resolveMeetingSummaryPrompt(meeting: {
  hasSettledState: boolean
  hasTranscript: boolean
  hasGeneratedSummary: boolean
  isSummaryStale: boolean
  isGenerationRequested: boolean
  isCaptureLive: boolean
  isMeetingAnalyzing: boolean
}): 'generate' | 'regenerate' | null {
  if (!meeting.hasSettledState || !meeting.hasTranscript) return null
  if (meeting.isCaptureLive || meeting.isMeetingAnalyzing || meeting.isGenerationRequested) return null
  if (!meeting.hasGeneratedSummary) return 'generate'
  return meeting.isSummaryStale ? 'regenerate' : null
}
