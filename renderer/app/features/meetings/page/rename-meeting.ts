import { translate } from '#packages/i18n/index.ts'
import { MeetingService } from '#packages/openapi-client/index.ts'
import { toast } from '#packages/ui/index.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'

/** Gives a meeting its title at the backend and wherever the window shows it. Answers when the backend says that happened. */
export async function renameMeeting(meetingId: string, title: string): Promise<{ serverUpdatedAt: number | null }> {
  const { data } = await MeetingService.patchMeetingApiV1MeetingsMeetingIdPatch({
    path: { meeting_id: meetingId },
    body: { title },
    throwOnError: true
  })
  showTitleInRecording(meetingId, title)
  invalidateMeetingCaches()
  return { serverUpdatedAt: parseServerTimestamp(data?.updated_at) }
}

/** The recording of a meeting goes by the meeting's title. */
export function showTitleInRecording(meetingId: string, title: string): void {
  const recording = useRecordingStore.getState()
  if (recording.meetingId === meetingId) recording.setMeetingTitle(title)
}

export function tellUnsavedTitle(): void {
  const title = translate('desktop:meeting.titleNotSaved', 'Failed to update title')
  toast({ id: 'title-not-saved', title, variant: 'destructive' })
}

export function parseServerTimestamp(time: string | null | undefined): number | null {
  const milliseconds = Date.parse(time ?? '')
  return Number.isNaN(milliseconds) ? null : milliseconds
}
