/*
 * Chooses the button that fits the upload's state, for both the line and the folded row. Start
 * serves upload, retry and resume; the hook tells them apart by the state it holds.
 */
import { Upload } from 'lucide-react'
import type { ReactElement } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button } from '#packages/ui/index.ts'
import type { UploadFailureReason } from '#shared/media/meeting-video-upload.ts'
import type { MeetingVideoUpload } from './use-meeting-video-upload.ts'

/**
 * Failures after which no retry is offered. The others, "expired", "network" and "server", get the
 * button.
 */
const FINAL_REASONS: UploadFailureReason[] = ['unavailable', 'invalid-media', 'file', 'meeting-has-video']

function canRetry({ reason }: { reason: UploadFailureReason }): boolean {
  return !FINAL_REASONS.includes(reason)
}

/** The one thing that the user can do about an upload now. The button stays the same from state to state, and so keeps the focus. */
export function uploadAction({ available, state, start, pause }: MeetingVideoUpload): ReactElement | undefined {
  // Nothing to do while availability or state is unknown, where uploads do not work, or once the
  // video is uploaded.
  if (!available || !state || state.status === 'uploaded') return undefined
  if (state.status === 'uploading') {
    return (
      <Button variant="ghost" size="sm" onClick={pause}>
        {translate('desktop:meetingVideoUpload.pause', 'Pause')}
      </Button>
    )
  }
  if (state.status === 'failed') {
    if (!canRetry(state)) return undefined
    return (
      <Button variant="outline" size="sm" onClick={start}>
        {translate('desktop:meetingVideoUpload.retry', 'Retry upload')}
      </Button>
    )
  }
  // What remains is "paused" or "not-uploaded"; the filled button is kept for the first upload.
  const isPaused = state.status === 'paused'
  return (
    <Button variant={isPaused ? 'outline' : 'default'} size="sm" onClick={start}>
      <Upload aria-hidden />
      {isPaused
        ? translate('desktop:meetingVideoUpload.resume', 'Resume upload')
        : translate('desktop:meetingVideoUpload.upload', 'Upload to Kiroa')}
    </Button>
  )
}
