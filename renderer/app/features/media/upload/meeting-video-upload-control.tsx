/*
 * Turns the upload state from the hook into one status line with at most one control beside it.
 * Availability is settled first, then the state, and each status picks its own icon, text and
 * tone. The button for starting or pausing comes from uploadAction, so the line offers the same
 * step as the folded row.
 */
import { Cloud, Laptop, TriangleAlert } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button, Progress } from '#packages/ui/index.ts'
import { openInWebApp } from '../../../base/navigation/web-address.ts'
import { RecordingStatusLine } from './recording-status-line.tsx'
import { uploadAction } from './upload-action.tsx'
import { failureMessage, progressPercent, thisDeviceLabel } from './upload-texts.ts'
import { useMeetingVideoUpload, type UploadSubject } from './use-meeting-video-upload.ts'

/** The line under a local recording that plays: where it is kept, and the way to get it into Kiroa. */
export function MeetingVideoUploadControl({ mediaSummary, ...subject }: UploadSubject & { mediaSummary?: string }) {
  const upload = useMeetingVideoUpload(subject)
  const { available, availabilityKnown, state } = upload
  const device = thisDeviceLabel()
  const action = uploadAction(upload)

  // Shows nothing until the check has settled; otherwise "only on this device" would flash up
  // before an upload offer.
  if (!availabilityKnown) return null
  if (!available) {
    return (
      <RecordingStatusLine icon={<Laptop />}>
        {translate('desktop:meetingVideoUpload.savedLocally', 'Saved on {{device}} only', { device })}
      </RecordingStatusLine>
    )
  }
  // Uploads work here, but neither an answer nor an event has told the state yet.
  if (!state) return null
  // No upload step is left, so the action slot holds the media summary, which appears in this
  // state alone.
  if (state.status === 'uploaded') {
    return (
      <RecordingStatusLine icon={<Cloud className="text-success" />} action={mediaSummary}>
        {translate('desktop:meetingVideoUpload.synced', 'Saved on {{device}} and synced to Kiroa', { device })}{' '}
        <Button variant="link" className="ml-1 h-auto p-0" onClick={() => openMeetingInKiroa(subject.meetingId)}>
          {translate('desktop:meetingVideoUpload.openInKiroa', 'Open in Kiroa')}
        </Button>
      </RecordingStatusLine>
    )
  }
  if (state.status === 'uploading') {
    const percent = progressPercent(state)
    const label = translate('desktop:meetingVideoUpload.progressLabel', 'Upload progress')
    const bar = <Progress value={percent} aria-valuenow={percent} aria-label={label} className="h-1.5 w-16" />
    // The bar carries a label and a value, so it must not be hidden from assistive technology as
    // an ordinary icon is. The text is not a live region, since a screen reader would announce
    // each new percentage.
    return (
      <RecordingStatusLine icon={bar} decorativeIcon={false} live={false} action={action}>
        {translate('desktop:meetingVideoUpload.uploading', 'Uploading to Kiroa · {{percent}}% · saved on {{device}}', { percent, device })}
      </RecordingStatusLine>
    )
  }
  // With the reason "file" the recording could not be read, so the text leaves out that it is
  // still saved here.
  if (state.status === 'failed') {
    return (
      <RecordingStatusLine icon={<TriangleAlert />} tone="warning" action={action}>
        {state.reason === 'file'
          ? translate('desktop:meetingVideoUpload.failedShort', 'Upload failed')
          : translate('desktop:meetingVideoUpload.failed', 'Upload failed — still saved on {{device}}', { device })}{' '}
        <span className="block text-caption text-secondary">{failureMessage(state.reason)}</span>
      </RecordingStatusLine>
    )
  }
  // Only "paused" and "not-uploaded" get this far.
  return (
    <RecordingStatusLine icon={<Laptop />} action={action}>
      {state.status === 'paused'
        ? translate('desktop:meetingVideoUpload.paused', 'Upload paused · saved on {{device}}', { device })
        : translate('desktop:meetingVideoUpload.notUploaded', 'Saved on {{device}} only · not in Kiroa yet', { device })}
    </RecordingStatusLine>
  )
}

function openMeetingInKiroa(meetingId: string): void {
  openInWebApp(`/meetings/${meetingId}`)
}
