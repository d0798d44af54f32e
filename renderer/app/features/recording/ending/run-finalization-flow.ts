import { MeetingService } from '#packages/openapi-client/index.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { getLoadedLocalNoteDraftTitleForMeeting } from '../../notes/drafts/draft-registry.ts'
import { DEFAULT_LOCAL_NOTE_TITLE } from '../../notes/drafts/draft-title.ts'
import { waitForWords } from '../../notes/editing/wait-for-words.ts'
import { trackRecordingCompleted } from '../analytics/recording-events.ts'
import { liveInsightAgentCapture } from '../capture-reports/live-insight-agent-capture.ts'
import { endLocalSession, tryToEndLocalSession } from '../local-sessions.ts'
import { stopNativeRecording } from '../native-recording.ts'
import { drainFinalPersistence } from '../saving/unsaved-speech.ts'
import { isNativeCaptureActiveFor, isWaitingToRecord } from '../state/native-capture.ts'
import { useOwnRecordingsStore } from '../state/own-recordings-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { runAsEnding } from '../state/recording-work-store.ts'
import { ANY_TIME, useStaleSummaryStore } from '../summaries/stale-summary-store.ts'
import type { CaptureTelemetryHandle } from '../telemetry/transcription-diagnostics-collector.ts'
import { fetchMeetingQuickIntel } from './fetch-meeting-quick-intel.ts'

export interface Finalization {
  meetingId: string
  /** A meeting with an origin platform is ad hoc. */
  meeting: { origin_platform?: string | null; title?: string | null } | null | undefined
  /** The user's open session as the backend last named it. That of a recording which this page holds goes before it. */
  activeSessionId: string | null | undefined
  /** The flow fails unless all speech is saved, but for what the backend refuses, and the session has ended. */
  requireCleanupSuccess?: boolean
  isSessionEndedByBackend?: boolean
  captureTelemetryHandle?: CaptureTelemetryHandle
  /** For a caller with a stricter idea of a stop. */
  stopNativeRecording?(): Promise<unknown>
  onQuickIntelStored?(): void
}

/**
 * Turns a recorded meeting into a finished one: stops its recording, saves the last words, ends the session, asks for the summary,
 * and names a meeting that has no title. When the summary is refused it does the rest and then fails.
 */
export function runFinalizationFlow(finalization: Finalization): Promise<{ hasTranscript: boolean | null }> {
  return runAsEnding(() => finalize(finalization))
}

async function finalize(finalization: Finalization): Promise<{ hasTranscript: boolean | null }> {
  const { meetingId, meeting, requireCleanupSuccess: isStrict, isSessionEndedByBackend } = finalization
  const before = useRecordingStore.getState()
  const sessionId = (before.meetingId === meetingId && before.sessionId) || finalization.activeSessionId
  const sessionToEnd = isSessionEndedByBackend ? null : sessionId
  // A recording that a quit has broken off is not to go on.
  useOwnRecordingsStore.getState().noteEnd(meetingId)

  if (isNativeCaptureActiveFor(meetingId) || isWaitingToRecord(meetingId))
    await (finalization.stopNativeRecording?.() ?? stopNativeRecording(meetingId))
  const [saving] = await Promise.all([drainFinalPersistence(meetingId), waitForWords(meetingId)])
  if (isStrict && saving === 'timed_out') throw new Error('Recording is still saving. Please try again.')
  liveInsightAgentCapture.finish({ meetingId })

  if (sessionToEnd && isStrict) {
    await endLocalSession(sessionToEnd).catch((cause: unknown) => {
      throw new Error('Recording session did not finish.', { cause })
    })
  }
  const quickIntel = fetchMeetingQuickIntel(meetingId)
  // What is still to be written down belongs to that session, too.
  if (sessionToEnd && !isStrict) await tryToEndLocalSession(sessionToEnd, undefined, () => isWaitingToRecord(meetingId))
  const [completion] = isSessionEndedByBackend ? [] : await Promise.allSettled([askForSummary(meetingId, saving === 'drained')])

  const { title, summary, hasTranscript } = await quickIntel
  useRecordingStore.getState().setQuickIntel(meetingId, title, summary)
  finalization.onQuickIntelStored?.()
  const isAdhoc = Boolean(meeting?.origin_platform)
  if (title && isAdhoc && isUntitled(meetingId, meeting?.title)) await nameMeeting(meetingId, title)
  invalidateMeetingCaches()
  clearFinishedTranscript(meetingId, before.activationSequence)

  const hasFailed = completion?.status === 'rejected'
  const outcome = title || summary ? 'success' : 'partial'
  trackRecordingCompleted(
    { mode: isAdhoc ? 'adhoc' : 'calendar_event', meeting_id: meetingId, finalization_outcome: hasFailed ? 'failed' : outcome },
    finalization.captureTelemetryHandle
  )
  if (hasFailed) throw isStrict ? new Error('Recording finalization did not finish.', { cause: completion.reason }) : completion.reason
  return { hasTranscript }
}

/** Without all that was said it will be stale when it comes, until one is asked for with all of it. */
async function askForSummary(meetingId: string, hasAllSpeech: boolean): Promise<void> {
  const { markStale, expectWhole } = useStaleSummaryStore.getState()
  if (!hasAllSpeech) markStale(meetingId, ANY_TIME)
  const body = { meeting_id: meetingId }
  await MeetingService.processMeetingCompletionApiV1MeetingsProcessMeetingCompletionPost({ body, throwOnError: true })
  if (hasAllSpeech) expectWhole(meetingId)
}

/** The user may have typed a title that the backend doesn't know yet. */
function isUntitled(meetingId: string, title: string | null | undefined): boolean {
  const localTitle = getLoadedLocalNoteDraftTitleForMeeting(meetingId) ?? DEFAULT_LOCAL_NOTE_TITLE
  return title === DEFAULT_LOCAL_NOTE_TITLE && localTitle === DEFAULT_LOCAL_NOTE_TITLE
}

async function nameMeeting(meetingId: string, title: string): Promise<void> {
  try {
    const body = { title, expected_current_title: DEFAULT_LOCAL_NOTE_TITLE }
    const request = { path: { meeting_id: meetingId }, body, throwOnError: true } as const
    const { data } = await MeetingService.patchMeetingApiV1MeetingsMeetingIdPatch(request)
    const recording = useRecordingStore.getState()
    if (recording.meetingId === meetingId) recording.setMeetingTitle(data?.title ?? title)
  } catch {
    // The meeting keeps its title.
  }
}

/** A recording that has started meanwhile keeps its own. */
function clearFinishedTranscript(meetingId: string, activation: number): void {
  const recording = useRecordingStore.getState()
  const isHeld = recording.meetingId === meetingId || recording.pausedMeetingId === meetingId
  if (isHeld && recording.activationSequence === activation) recording.clearTranscripts()
}
