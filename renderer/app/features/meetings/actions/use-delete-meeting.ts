import { apiClient, MeetingService } from '#packages/openapi-client/index.ts'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { toast } from '#packages/ui/index.ts'
import { reportError } from '../../../base/error-reporting/error-reporting.ts'
import { useRunning } from '../../../base/time/use-running.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { useRecentlyViewedMeetingsStore } from '../../meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { captureRecordingTelemetryHandle } from '../../recording/analytics/recording-events.ts'
import { runFinalizationFlow } from '../../recording/ending/run-finalization-flow.ts'
import { apiErrorTypeOf } from '../../recording/local-sessions.ts'
import { discardUnsavedSpeech } from '../../recording/saving/unsaved-speech.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { isNativeCaptureActiveFor } from '../../recording/state/native-capture.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { useSummaryGenerationStore } from '../../recording/summaries/summary-generation-store.ts'
import { runMeetingDeleteFlow, type MeetingDeleteOperations } from './run-meeting-delete-flow.ts'
import { stopRecordingForDeletion } from './stop-recording-for-deletion.ts'

/** Deletes one meeting at a time. `deleteMeeting` answers whether it is gone, and tells the user of a failure. */
export function useDeleteMeeting() {
  const deletion = apiClient.MeetingService.useDeleteMeeting({ mutationOptions: { errorNotification: false } })
  const [isPending, run] = useRunning()

  async function deleteRecord({ id }: Meeting): Promise<void> {
    try {
      await deletion.mutateAsync({ path: { meeting_id: id } })
    } catch (cause) {
      if (isMissing(cause)) return
      throw new Error('Meeting deletion did not succeed.', { cause })
    }
  }

  async function deleteMeeting(meeting: Meeting): Promise<boolean> {
    let isDeleted = false
    await run(async () => {
      const operations = { ...recordingOperationsOf(meeting), deleteMeeting: () => deleteRecord(meeting) }
      await runMeetingDeleteFlow(operations).catch((error: unknown) => {
        if (!isMissing(error)) throw error
      })
      isDeleted = true
      forgetMeeting(meeting.id)
    }).catch(tellFailure)
    return isDeleted
  }

  return { deleteMeeting, isPending }
}

/** The meeting is gone already: an earlier try was carried out, and only its answer was lost. */
function isMissing(error: unknown): boolean {
  return apiErrorTypeOf(error) === 'NOT_FOUND'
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
        stopNativeRecording: () => stopRecordingForDeletion(window.desktopBridge.recording)
      })
  }
}

/** Takes a deleted meeting out of every store that still names it. */
function forgetMeeting(meetingId: string): void {
  discardUnsavedSpeech(meetingId)
  const recording = useRecordingStore.getState()
  if ((recording.meetingId ?? recording.pausedMeetingId) === meetingId) recording.reset()
  const active = useActiveRecordingStore.getState()
  if (active.meetingId === meetingId) active.reset()
  useRecentlyViewedMeetingsStore.getState().removeMeeting(meetingId)
  useSummaryGenerationStore.getState().clearRequested(meetingId)
  invalidateMeetingCaches()
}
