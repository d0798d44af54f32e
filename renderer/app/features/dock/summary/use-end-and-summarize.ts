/*
 * Turns one press into one summary request per meeting. The request is marked in a shared store,
 * from which isPending is read, then finalizeForSummary does the work and reports whether a
 * summary is coming. If none is, and no transcript is awaited either, the user is told that there
 * is nothing to summarize. Errors end in a notice and don't reach the caller.
 */
import { translate } from '#packages/i18n/index.ts'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useActiveLocalSession } from '../../meeting-records/use-active-local-session.ts'
import { captureRecordingTelemetryHandle } from '../../recording/analytics/recording-events.ts'
import { finalizeForSummary } from '../../recording/ending/finalize-for-summary.ts'
import { isWaitingToRecord } from '../../recording/state/native-capture.ts'
import { hasUnsavedSpeech } from '../../recording/state/recording-work-store.ts'
import { isSummaryGenerationRequested, useSummaryGenerationStore } from '../../recording/summaries/summary-generation-store.ts'
import { tellFailure } from '../../recording/tell-failure.ts'

interface EndAndSummarizeOptions {
  /**
   * Without an id isPending is false, and endAndSummarize returns before it marks anything or
   * calls a callback.
   */
  meetingId: string | null | undefined
  meeting: Meeting | undefined
  onStart?: () => void
  /**
   * Runs after a failure too, but not for a press that was turned away because a request was
   * already marked.
   */
  onSettled?: () => void
  onQuickIntelStored?: () => void
}

/** "Generate notes": ends what is still open of a meeting's recording and asks the backend for its summary. */
export function useEndAndSummarize({ meetingId, meeting, onStart, onSettled, onQuickIntelStored }: EndAndSummarizeOptions) {
  const userId = useCurrentUser().id
  const session = useActiveLocalSession(meetingId).data
  const isPending = useSummaryGenerationStore((requests) => !!meetingId && isSummaryGenerationRequested(requests, meetingId))

  /** Never fails. */
  async function endAndSummarize(): Promise<void> {
    // Read from the store at the press, not from the rendered isPending, which may lag behind.
    // Nothing is awaited between this check and markRequested, so of two quick presses only the
    // first goes on.
    const requests = useSummaryGenerationStore.getState()
    if (!meetingId || isSummaryGenerationRequested(requests, meetingId)) return
    const captureTelemetryHandle = captureRecordingTelemetryHandle(meetingId)
    const requestedAt = requests.markRequested(meetingId)
    try {
      onStart?.()
      // A colleague who is still recording needs their session to save what is said.
      const activeSessionId = session?.user_id === userId ? session.session_id : null
      const finalization = { meetingId, meeting, activeSessionId, onQuickIntelStored, captureTelemetryHandle }
      const isComing = await finalizeForSummary(finalization, requestedAt)
      // The transcript may still be on its way: from here, of which another notice tells, or at the backend.
      const isAwaited = hasUnsavedSpeech(meetingId) || isWaitingToRecord(meetingId) || meeting?.meeting_status === 'analyzing'
      // For example, with isComing false and a meeting that is 'analyzing', nothing is said. The
      // notice needs all four signs to be absent.
      if (!isComing && !isAwaited) tellNothingToSummarize()
    } catch (error) {
      console.error('[EndAndSummarize] Failed to ask for the summary:', error)
      tellFailure(translate('desktop:recording.notesFailed', 'Failed to generate notes'))
    } finally {
      onSettled?.()
    }
  }

  return { endAndSummarize, isPending }
}

function tellNothingToSummarize(): void {
  // The second argument is the place of the error, and here there is none.
  tellFailure(
    translate('desktop:recording.nothingToSummarize.title', 'Nothing to summarize'),
    undefined,
    translate('desktop:recording.nothingToSummarize.description', 'A summary is made from the transcript, and this meeting has none yet.')
  )
}
