/*
 * Handles the event of a recording that stopped without the user. The reason picks the handling
 * from a table; the page's live state is then ended, a notice raised if called for, and the
 * meeting finalized for its summary. What the recording store holds is read before the live state
 * ends, and the store is asked again after the finalization, because a new recording may have
 * begun meanwhile.
 */
import type { RecordingAutoStoppedEvent } from '#shared/recording/recording-events.ts'
import type { RecordingAutoStopReason } from '#shared/recording/recording-state.ts'
import { refreshMeetingTranscripts } from '../../meeting-records/use-meeting-transcript.ts'
import { captureRecordingTelemetryHandleForWindow, durationSecOf, trackRecordingAutoStopped } from '../analytics/recording-events.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { useSummaryGenerationStore } from '../summaries/summary-generation-store.ts'
import { endLiveState } from './end-live-state.ts'
import { finalizeForSummary } from './finalize-for-summary.ts'

const MEETING_CLOSED_NOTIFICATION_DELAY_MS = 0

interface AutoStopHandling {
  /**
   * Whether the paused meeting stays in the store after the finalization, so that it can be
   * resumed.
   */
  keepsResumeAffordance: boolean
  /** The page asks for the notice. */
  announcesSummary: boolean
  /** There is no session left to end, and no summary to ask for. */
  isEndedByBackend: boolean
}

const MEETING_IS_OVER: AutoStopHandling = { keepsResumeAffordance: true, announcesSummary: true, isEndedByBackend: false }

/**
 * Typed by the reason, so a new reason does not compile until it has an entry here.
 */
const AUTO_STOP_HANDLING: Record<RecordingAutoStopReason, AutoStopHandling> = {
  max_duration: { keepsResumeAffordance: false, announcesSummary: false, isEndedByBackend: false },
  meeting_closed: MEETING_IS_OVER,
  silence: MEETING_IS_OVER,
  calendar_end: MEETING_IS_OVER,
  session_expired: { ...MEETING_IS_OVER, isEndedByBackend: true }
}

function resolveAutoStopHandling(reason: RecordingAutoStopReason): AutoStopHandling {
  return AUTO_STOP_HANDLING[reason]
}

/** Finishes the meeting whose recording the main process has stopped by itself. */
export async function onAutoStopped({ reason, meetingId, meetingTitle, windowId, isOver }: RecordingAutoStoppedEvent): Promise<void> {
  const { keepsResumeAffordance, announcesSummary, isEndedByBackend } = resolveAutoStopHandling(reason)
  // Taken before the live state ends, and handed on to the finalization.
  const captureTelemetryHandle = captureRecordingTelemetryHandleForWindow(windowId)
  const recording = useRecordingStore.getState()
  const { recordingMode: mode, activationSequence } = recording
  // The page may have gone on to the next recording, whose session and state are not this one's to end.
  const isShown = recording.currentWindowId === null || recording.currentWindowId === windowId
  // With another recording on the page, the finalization gets no session id rather than the wrong
  // one.
  const sessionId = isShown ? recording.sessionId : null
  const duration_sec = durationSecOf(recording.startedAt)
  const transcript_segments = recording.transcriptSegments.length
  // An event marked as over is neither tracked nor announced, but its meeting is still finalized.
  if (!isOver) trackRecordingAutoStopped({ reason, mode, meeting_id: meetingId, duration_sec, transcript_segments })
  console.log('[AutoStop] Received auto-stop event:', { reason, meetingId, meetingTitle, sessionId, mode })

  // Before the live state ends, or the page would offer to write the summary anew.
  const requestedAt = meetingId && !isEndedByBackend ? useSummaryGenerationStore.getState().markRequested(meetingId) : undefined
  if (isShown) endLiveState()
  // Without a meeting there is nothing to finalize, so the paused state goes whatever the reason.
  if (!meetingId) return recording.clearPausedMeeting()
  if (announcesSummary && !isOver)
    announce({ meetingId, meetingTitle: meetingTitle ?? '', delayMs: MEETING_CLOSED_NOTIFICATION_DELAY_MS, reason })
  refreshMeetingTranscripts()

  const finalization = {
    meetingId,
    meeting: { origin_platform: mode === 'adhoc' ? 'DESKTOP' : null, title: meetingTitle ?? '' },
    activeSessionId: sessionId,
    isSessionEndedByBackend: isEndedByBackend,
    captureTelemetryHandle
  }
  // A failure is only logged, so the step below still runs; finalizeForSummary has by then
  // withdrawn the summary request.
  await finalizeForSummary(finalization, requestedAt).catch((error: unknown) => console.warn('[AutoStop] Finalization flow failed:', error))
  // The finalization can take long. If the sequence was 4 before and is 5 now, a newer recording
  // owns the paused state, and it is left alone.
  const isStillLast = isShown && useRecordingStore.getState().activationSequence === activationSequence
  // Of the reasons in the table, this concerns max_duration alone.
  if (isStillLast && !keepsResumeAffordance) recording.clearPausedMeeting()
}

/**
 * Not waited for: a notice that fails is logged and does not hold up the finalization.
 */
function announce(notice: Parameters<typeof window.desktopBridge.notification.scheduleMeetingClosed>[0]): void {
  window.desktopBridge.notification
    .scheduleMeetingClosed(notice)
    .catch((error: unknown) => console.warn('[AutoStop] Failed to raise meeting-closed notification:', error))
}
