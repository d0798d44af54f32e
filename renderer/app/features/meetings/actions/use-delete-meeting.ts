/*
 * Connects the delete flow to the API, the recording stores and the native capture, and tells the
 * user how it ended. Finalizing and deleting run as one promise; once it settles as done, the
 * meeting is taken out of the local state and the caller is told. A request without an answer is
 * followed up by polling until the backend reports the meeting missing or the looks run out. The
 * user waits about PATIENCE_MS at most, while the work goes on behind that.
 */
import { apiClient, MeetingService } from '#packages/openapi-client/index.ts'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { toast } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { reportError } from '../../../base/error-reporting/error-reporting.ts'
import { isUnanswered, isUnsent } from '../../../base/session/is-network-error.ts'
import { growingDelay } from '../../../base/time/growing-delay.ts'
import { useRunning } from '../../../base/time/use-running.ts'
import { wait } from '../../../base/time/wait.ts'
import { deleteRecordingsOfMeeting } from '../../media/storage/use-meeting-media-storage.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { useRecentlyViewedMeetingsStore } from '../../meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { dropTypedAhead } from '../../notes/editing/type-ahead.ts'
import { captureRecordingTelemetryHandle } from '../../recording/analytics/recording-events.ts'
import { runFinalizationFlow } from '../../recording/ending/run-finalization-flow.ts'
import { apiErrorTypeOf } from '../../recording/local-sessions.ts'
import { discardUnsavedSpeech } from '../../recording/saving/unsaved-speech.ts'
import { discardRecording } from '../../recording/starting/presses.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { isNativeCaptureActiveFor } from '../../recording/state/native-capture.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { useSummaryGenerationStore } from '../../recording/summaries/summary-generation-store.ts'
import { runMeetingDeleteFlow, type Deletion, type MeetingDeleteOperations } from './run-meeting-delete-flow.ts'
import { stopRecordingForDeletion } from './stop-recording-for-deletion.ts'

/** By then the user is told that there is no end to it yet, and gets the dialog back. */
const PATIENCE_MS = 30_000
/** So often it is looked whether a deletion was carried out that got no answer, each time after a longer pause. */
const LATE_LOOKS = 8

/** Deletes one meeting at a time. `deleteMeeting` tells the user of a failure, and calls `onDeleted` when the meeting is gone, be it late. */
export function useDeleteMeeting() {
  // Failures are told by tellFailure, and a missing meeting counts as success, so the client
  // should raise no notice of its own.
  const deletion = apiClient.MeetingService.useDeleteMeeting({ mutationOptions: { errorNotification: false } })
  const [isPending, run] = useRunning()

  async function deleteRecord({ id }: Meeting): Promise<Deletion> {
    try {
      await deletion.mutateAsync({ path: { meeting_id: id } })
      return 'done'
    } catch (cause) {
      if (isMissing(cause)) return 'done'
      // Without an answer the backend may still have carried the request out, so this is neither
      // success nor failure. A request that was never sent can't have deleted anything, and fails
      // like the rest.
      if (isUnanswered(cause) && !isUnsent(cause)) return 'unknown'
      throw new Error('Meeting deletion did not succeed.', { cause })
    }
  }

  async function deleteMeeting(meeting: Meeting, onDeleted: () => void): Promise<void> {
    const operations = { ...recordingOperationsOf(meeting), deleteMeeting: () => deleteRecord(meeting) }
    const takeIn = () => {
      forgetMeeting(meeting.id)
      onDeleted()
    }
    await run(async () => {
      const outcome = runMeetingDeleteFlow(operations).catch((error: unknown): Deletion => {
        // The flow's first session lookup already fails this way when the meeting is gone, so a
        // retry after a lost answer ends as done without a second delete request.
        if (isMissing(error)) return 'done'
        throw error
      })
      // This chain catches its own failures and runs on after the wait below has given up, so a
      // late success still cleans up and a late failure is still told. A false from isDeletedLate
      // ends it silently, as the user has been warned by then.
      const end = outcome
        .then((known) => known === 'done' || isDeletedLate(operations))
        .then((isDeleted) => isDeleted && takeIn())
        .catch(tellFailure)
      // A recorded meeting is finished first, which takes several requests. The user can go on, or try again, meanwhile.
      const knownByThen = await Promise.race([outcome, wait(PATIENCE_MS).then(() => 'unknown')]).catch(() => 'failed')
      // A flow that ended as unknown and one still running after 30 seconds both arrive here. A
      // rejected flow becomes "failed" and waits for the chain above, which shows the error, so it
      // is told once.
      if (knownByThen === 'unknown') tellUnknownOutcome()
      else await end
    })
  }

  return { deleteMeeting, isPending }
}

/** The meeting is gone already: an earlier try was carried out, and only its answer was lost. */
function isMissing(error: unknown): boolean {
  return apiErrorTypeOf(error) === 'NOT_FOUND'
}

/**
 * Uses the session lookup as a probe: NOT_FOUND means the meeting is gone, while an answer or
 * another error means looking again. After eight looks it gives up with false, and the meeting
 * stays in the local state.
 */
async function isDeletedLate({ getActiveSessionId }: MeetingDeleteOperations): Promise<boolean> {
  for (let look = 0; look < LATE_LOOKS; look++) {
    await wait(growingDelay(look))
    if (await getActiveSessionId().then(() => false, isMissing)) return true
  }
  return false
}

function tellUnknownOutcome(): void {
  toast({
    variant: 'warning',
    title: 'Kiroa is not answering',
    description: 'The meeting may still be deleted. It then disappears from here, too.'
  })
}

function tellFailure(error: unknown): void {
  reportError(error)
  toast({
    variant: 'destructive',
    title: 'Meeting was not deleted',
    description: 'We could not finish recording cleanup or deletion. Please try again.'
  })
}

function recordingOperationsOf(meeting: Meeting): Omit<MeetingDeleteOperations, 'deleteMeeting'> {
  const meetingId = meeting.id
  const captureTelemetryHandle = captureRecordingTelemetryHandle(meetingId)
  return {
    async getActiveSessionId() {
      const { data } = await MeetingService.getActiveLocalMeetingSessionApiV1MeetingsMeetingIdActiveLocalSessionGet({
        path: { meeting_id: meetingId },
        throwOnError: true
      })
      return data?.session_id
    },
    // Either sign is enough. Without them, a paused meeting that has no open session would be
    // deleted without being finalized.
    hasUnfinishedRecording: () =>
      useRecordingStore.getState().pausedMeetingId === meetingId || Boolean(meeting.active_local_meeting_session_id),
    isRecordingStarting() {
      const active = useActiveRecordingStore.getState()
      return active.status === 'starting' && active.meetingId === meetingId
    },
    isNativeRecordingActive: () => isNativeCaptureActiveFor(meetingId),
    finalizeRecording: (activeSessionId) =>
      runFinalizationFlow({
        meetingId,
        meeting,
        activeSessionId,
        requireCleanupSuccess: true,
        captureTelemetryHandle,
        stopNativeRecording: () => stopRecordingForDeletion(window.desktopBridge.recording, meetingId)
      })
  }
}

/** Takes a deleted meeting out of every store that still names it, and off this device's disk. */
function forgetMeeting(meetingId: string): void {
  // Detached, so that neither a slow disk nor a failure there holds up the steps below.
  detach(deleteRecordingsOfMeeting(meetingId), 'delete the recordings of a meeting')
  discardUnsavedSpeech(meetingId)
  dropTypedAhead(meetingId)
  // A snapshot from before discardRecording, so the check below asks which meeting was active
  // until then.
  const active = useActiveRecordingStore.getState()
  discardRecording(meetingId)
  const recording = useRecordingStore.getState()
  // Leaves the recording of another meeting alone. meetingId goes before pausedMeetingId: with "b"
  // recording and "a" paused, deleting "a" resets nothing here.
  if ((recording.meetingId ?? recording.pausedMeetingId) === meetingId) recording.reset()
  if (active.meetingId === meetingId) active.reset()
  useRecentlyViewedMeetingsStore.getState().removeMeeting(meetingId)
  useSummaryGenerationStore.getState().clearRequested(meetingId)
  invalidateMeetingCaches()
}
