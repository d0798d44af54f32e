import type { MeetingRecording } from '#packages/openapi-client/operations/index.ts'

const ASSEMBLED_STATUSES = ['PROCESSING', 'PROCESSING_FAILED', 'READY']
const OPEN_STATUSES = ['CREATED', 'UPLOADING', 'COMPLETING']

export const MEETING_HAS_VIDEO_CODE = 'MEETING_RECORDING_LIMIT_REACHED'
export const INVALID_MEDIA_CODE = 'MEETING_RECORDING_INVALID_MEDIA'

/** The backend holds the whole file. */
export function isAssembled({ status }: MeetingRecording): boolean {
  return ASSEMBLED_STATUSES.includes(status)
}

/** The upload can be resumed. */
export function isOpen({ status }: MeetingRecording): boolean {
  return OPEN_STATUSES.includes(status)
}

/** Sending the file again would not help. */
export function isInvalidMedia({ status, failure_code }: MeetingRecording): boolean {
  return status === 'UPLOAD_FAILED' && failure_code === INVALID_MEDIA_CODE
}
