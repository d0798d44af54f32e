/*
 * Gives the folded row a short status and the matching action without deciding their layout. One
 * call of the hook feeds both, so the two describe the same state, and the children function
 * places them.
 */
import type { ReactElement, ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { SavedToKiroa } from './saved-to-kiroa.tsx'
import { uploadAction } from './upload-action.tsx'
import { failureMessage, progressPercent, thisDeviceLabel } from './upload-texts.ts'
import { useMeetingVideoUpload, type MeetingVideoUpload, type UploadSubject } from './use-meeting-video-upload.ts'

interface MeetingVideoUploadSummaryProps extends UploadSubject {
  /**
   * Either part may be undefined: both are while nothing is known, and the action also when no
   * step is open to the user.
   */
  children: (summary: { status: ReactElement | undefined; action: ReactElement | undefined }) => ReactNode
}

/** A recording's upload in a few words and one button, for the folded row to place. */
export function MeetingVideoUploadSummary({ children, ...subject }: MeetingVideoUploadSummaryProps) {
  const upload = useMeetingVideoUpload(subject)
  return children({ status: shortStatus(upload), action: uploadAction(upload) })
}

function shortStatus({ available, availabilityKnown, state }: MeetingVideoUpload): ReactElement | undefined {
  // Stays silent while availability is open, or while uploads work but the state has not arrived.
  if (!availabilityKnown || (available && !state)) return undefined
  // Where uploads are unavailable any state is ignored, and the text falls through to "Only on"
  // this device.
  const shown = available ? state : undefined
  if (shown?.status === 'uploaded') return <SavedToKiroa />
  if (shown?.status === 'paused') return <span>{translate('desktop:meetingVideoUpload.rowPaused', 'Upload paused')}</span>
  if (shown?.status === 'uploading') {
    const percent = progressPercent(shown)
    return <span>{translate('desktop:meetingVideoUpload.uploadingShort', 'Uploading to Kiroa · {{percent}}%', { percent })}</span>
  }
  // The row has room for two words, so the reason goes into the tooltip.
  if (shown?.status === 'failed') {
    return (
      <span className="text-warning" title={failureMessage(shown.reason)}>
        {translate('desktop:meetingVideoUpload.failedShort', 'Upload failed')}
      </span>
    )
  }
  // Reached by "not-uploaded" and by unavailable uploads alike.
  return <span>{translate('desktop:meetingVideoUpload.rowLocalOnly', 'Only on {{device}}', { device: thisDeviceLabel() })}</span>
}
