/**
 * How far a video's upload has come, told by `status`: byte counts exist only while uploading, a
 * reason only after failure.
 */
export type MeetingVideoUploadState =
  | { status: 'not-uploaded' }
  | { status: 'uploading'; uploadedBytes: number; totalBytes: number }
  | { status: 'paused' }
  | { status: 'uploaded' }
  | { status: 'failed'; reason: UploadFailureReason }

export type UploadFailureReason = 'network' | 'server' | 'file' | 'unavailable' | 'expired' | 'meeting-has-video' | 'invalid-media'
