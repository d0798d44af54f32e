/*
 * Holds the wording and the percentage that the line and the folded row share, so both name the
 * device, the progress and a failure alike.
 */
import { translate } from '#packages/i18n/index.ts'
import type { UploadFailureReason } from '#shared/media/meeting-video-upload.ts'

export function thisDeviceLabel(): string {
  return window.desktopBridge.platform === 'darwin'
    ? translate('desktop:meetingVideoUpload.thisMac', 'this Mac')
    : translate('desktop:meetingVideoUpload.thisComputer', 'this computer')
}

/** Rounded down, so that it says 100 only when all is there. */
export function progressPercent({ uploadedBytes, totalBytes }: { uploadedBytes: number; totalBytes: number }): number {
  // An empty total gives 0 instead of NaN. Multiplying before dividing keeps whole percentages
  // exact: 29 of 100 gives 2900 / 100 = 29, whereas 29 / 100 * 100 falls just below 29 in floating
  // point and would be cut to 28.
  return totalBytes === 0 ? 0 : Math.floor((uploadedBytes * 100) / totalBytes)
}

export function failureMessage(reason: UploadFailureReason): string {
  // There is no default, so under strict null checks a new reason without a text here fails to
  // compile.
  switch (reason) {
    case 'unavailable':
      return translate('desktop:meetingVideoUpload.unavailable', 'Uploading recordings is not available for your organization.')
    case 'invalid-media':
      return translate(
        'desktop:meetingVideoUpload.invalidMedia',
        'This recording could not be uploaded because the file is not a valid video.'
      )
    case 'expired':
      return translate('desktop:meetingVideoUpload.expired', 'The upload took too long and was stopped.')
    case 'file':
      return translate('desktop:meetingVideoUpload.file', 'The recording file could not be read. It may have been moved or deleted.')
    case 'meeting-has-video':
      return translate('desktop:meetingVideoUpload.meetingHasVideo', 'This meeting already has a video.')
    case 'network':
      return translate('desktop:meetingVideoUpload.network', 'The upload was interrupted. Check your connection.')
    case 'server':
      return translate('desktop:meetingVideoUpload.server', 'The upload failed.')
  }
}
