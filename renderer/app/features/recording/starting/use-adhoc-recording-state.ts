/*
 * Joins what the stores say about one meeting's recording with the backend's open session into a
 * single state, and offers a start and a stop for it. A start is not carried out here directly: it
 * is handed as a request to the replacement store, together with the function that begins the
 * recording. A stop goes through the stop flow, and the live state is ended from its callback. The
 * meeting caches are invalidated only once that flow has returned without throwing.
 */
import { translate } from '#packages/i18n/index.ts'
import type { RecordingMode } from '#shared/recording/recording-state.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { useActiveLocalSession } from '../../meeting-records/use-active-local-session.ts'
import { endLiveState } from '../ending/end-live-state.ts'
import { runAdhocStopFlow } from '../ending/run-adhoc-stop-flow.ts'
import { useResolveTranscriptionKeyterms } from '../keyterms/use-resolve-transcription-keyterms.ts'
import { useIsNativeCaptureActiveFor } from '../state/native-capture.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { beginRecordingActivationAttempt } from '../state/recording-activation.ts'
import { useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { heldRecordingOf, useRecordingStore } from '../state/recording-store.ts'
import { useIsBeingStopped } from '../state/recording-work-store.ts'
import { tellFailure } from '../tell-failure.ts'
import { startAdhocRecording } from './start-flows.ts'

/** "interrupted": the backend has a session open that this window is not recording. */
type AdhocRecordingState = 'off' | 'loading' | 'recording' | 'interrupted'

/** The control of one meeting's recording. Its start and its stop tell the user of their own failures, and never fail. */
export function useAdhocRecordingState(meetingId: string, mode: RecordingMode = 'adhoc', meetingTitle?: string | null) {
  const { id: userId } = useCurrentUser()
  const resolveKeyterms = useResolveTranscriptionKeyterms()
  const isStarting = useActiveRecordingStore((active) => active.status === 'starting' && active.meetingId === meetingId)
  const isWantedAgain = useRecordingReplacementStore(({ pending }) => pending?.targetMeetingId === meetingId)
  // A pending start for this same meeting outweighs its stop, so a restart isn't shown as 'off'
  // while the old recording is still ending.
  const isStopping = useIsBeingStopped(meetingId) && !isWantedAgain
  const isRecording = useIsNativeCaptureActiveFor(meetingId)
  const { data: activeSession, isLoading } = useActiveLocalSession(meetingId)
  // A session of another user counts as none: with only a colleague's session open, the state is
  // 'off' and not 'interrupted'.
  const openSessionId = activeSession?.user_id === userId ? activeSession.session_id : null
  // The backend's answer may be from before the start.
  const sessionId = useRecordingStore((recording) => (recording.meetingId === meetingId && recording.sessionId) || openSessionId)

  // The order of the checks decides when several hold: a meeting that is both starting and already
  // captured gives 'loading', and a stop hides both. 'interrupted' comes last, since an open
  // session means that only when nothing here is recording or still being looked up.
  function currentState(): AdhocRecordingState {
    if (isStopping) return 'off'
    if (isStarting || isLoading) return 'loading'
    if (isRecording) return 'recording'
    return openSessionId ? 'interrupted' : 'off'
  }

  async function startRecording(): Promise<void> {
    const title = meetingTitle ?? undefined
    useRecordingReplacementStore.getState().requestStart({
      targetMeetingId: meetingId,
      targetTitle: titleOrFallback(title),
      mode,
      lifecycleToken: beginRecordingActivationAttempt(mode, 'dock'),
      // The key terms are resolved when the request is carried out, not at the press. The title
      // goes in without the fallback, which is only for the request's own targetTitle.
      start: () => startAdhocRecording({ meetingId, userId, title, keyterms: resolveKeyterms(meetingId) }, mode)
    })
  }

  const stopRecording = () => stopAdhocRecording(meetingId, sessionId)

  return { state: currentState(), sessionId, isStopping, startRecording, stopRecording }
}

async function stopAdhocRecording(meetingId: string, sessionId: string | null): Promise<void> {
  // Read before the wait, so that onStopped ends the activation that was held at the press, even
  // if the store holds another by then. With nothing held, it does nothing.
  const held = heldRecordingOf(meetingId)
  try {
    await runAdhocStopFlow({
      meetingId,
      sessionId,
      onStopped: () => held && endLiveState(held.activationSequence),
      onSessionNotFound: tellSessionNotFound
    })
    invalidateMeetingCaches()
  } catch (error) {
    tellFailure(translate('desktop:recording.stopFailed', 'Failed to stop recording'), error)
  }
}

function tellSessionNotFound(): void {
  tellFailure(
    translate('desktop:recording.sessionNotFound.title', 'Session not found'),
    undefined,
    translate('desktop:recording.sessionNotFound.description', 'The recording session could not be found. It may have already ended.')
  )
}
