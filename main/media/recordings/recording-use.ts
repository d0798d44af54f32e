import type { RecordingFormat } from '#shared/media/meeting-recording.ts'
import { unfinishedCapture } from '../capture/active-capture.ts'
import { mediaState } from '../media-state.ts'
import { recordingFormat } from '../value-checks.ts'
import { accountRecordings, ensureRecordingIndexLoaded } from './account-recordings.ts'

export interface UploadableRecording {
  sessionId: string
  meetingId: string
  root: string
  playbackPath: string
  format: RecordingFormat
  createdAt: string
}

let isRecordingUploading = (_sessionId: string): boolean => false
let stopRecordingUpload = (_sessionId: string): void => {}

/** The uploader says through this which recordings it is reading, and lets go of one whose meeting is deleted. */
export function setMeetingMediaUploadCheck(check: (sessionId: string) => boolean, stop = stopRecordingUpload): void {
  isRecordingUploading = check
  stopRecordingUpload = stop
}

export function stopUpload(sessionId: string): void {
  stopRecordingUpload(sessionId)
}

/** A busy recording cannot be deleted. */
export function isRecordingBusy(sessionId: string): boolean {
  return isCaptureBusy(sessionId) || isRecordingUploading(sessionId)
}

/** Null unless it belongs to a meeting, was exported in this run of the app, and its files are at rest. */
export async function getUploadableMeetingMediaRecording(sessionId: string): Promise<UploadableRecording | null> {
  const recording = (await ensureRecordingIndexLoaded()).completedRecordings.get(sessionId)
  if (!mediaState.featureEnabled || !recording?.meetingId || !recording.playback || isCaptureBusy(sessionId)) return null
  const { meetingId, root, playback, createdAt } = recording
  return { sessionId, meetingId, root, playbackPath: playback.path, format: recordingFormat(recording), createdAt }
}

function isCaptureBusy(sessionId: string): boolean {
  const { playbackExports, beingDeleted } = accountRecordings()
  return unfinishedCapture()?.identity.sessionId === sessionId || playbackExports.has(sessionId) || beingDeleted.has(sessionId)
}
