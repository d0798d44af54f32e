import type { MeetingVideoUploadState, UploadFailureReason } from '#shared/media/meeting-video-upload.ts'
import { MeetingRecordingApiError } from './meeting-recordings-api.ts'
import { INVALID_MEDIA_CODE, MEETING_HAS_VIDEO_CODE } from './recording-status.ts'

const RETRYABLE_API_STATUSES = [408, 429]
const FILE_ERROR_CODES = ['ENOENT', 'EACCES', 'EPERM', 'EISDIR']

/** Ends a run in a state that is nobody's fault, and so is not logged. */
export class UploadStopped extends Error {
  override readonly name = 'UploadStopped'
  readonly state: MeetingVideoUploadState

  constructor(state: MeetingVideoUploadState) {
    super(`upload stopped: ${state.status}`)
    this.state = state
  }
}

/** The object storage has refused a part for good. */
export class PartRejected extends Error {
  override readonly name = 'PartRejected'
  readonly status: number

  constructor(status: number) {
    super(`part rejected: ${status}`)
    this.status = status
  }
}

/** The file has become shorter than it was when the run began. */
export class FileCutShort extends Error {
  override readonly name = 'FileCutShort'
}

export function failed(reason: UploadFailureReason): MeetingVideoUploadState {
  return { status: 'failed', reason }
}

/** The state in which an error leaves a run. */
export function stateAfter(error: unknown): MeetingVideoUploadState {
  if (error instanceof UploadStopped) return error.state
  if (error instanceof PartRejected) return failed('server')
  if (isFileError(error)) return failed('file')
  if (!(error instanceof MeetingRecordingApiError)) return failed('network')
  if (error.status === 403) return failed('unavailable')
  if (error.status === 410) return failed('expired')
  if (error.errorCode === MEETING_HAS_VIDEO_CODE) return failed('meeting-has-video')
  return failed(error.errorCode === INVALID_MEDIA_CODE ? 'invalid-media' : 'server')
}

/** Whether a part that has met this error is worth another attempt. */
export function isRetryable(error: unknown): boolean {
  if (error instanceof MeetingRecordingApiError) return error.status >= 500 || RETRYABLE_API_STATUSES.includes(error.status)
  return !(error instanceof PartRejected || error instanceof UploadStopped || isFileError(error))
}

function isFileError(error: unknown): boolean {
  return error instanceof FileCutShort || FILE_ERROR_CODES.includes((error as NodeJS.ErrnoException | undefined)?.code ?? '')
}
