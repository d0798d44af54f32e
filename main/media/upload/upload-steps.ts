/*
 * Carries one recording's upload through its steps: check the media header, find or create the
 * backend's recording, send the missing parts, have them assembled, and note the result in the
 * recording's folder. Where to go on is decided from that folder's record and the backend's
 * answers, so a later run can resume an earlier one. Some endings are returned as states, while
 * errors and stops are thrown to the caller.
 */
import { basename, join } from 'node:path'
import type { MeetingRecording, MeetingRecordingCreateRequest } from '#packages/openapi-client/operations/index.ts'
import type { MeetingVideoUploadState } from '#shared/media/meeting-video-upload.ts'
import type { UploadableRecording } from '../recordings/recording-use.ts'
import { MANIFEST } from '../session/session-folder.ts'
import { isCount, isPlainObject } from '../value-checks.ts'
import type { UploadFileSystem } from './file-system.ts'
import { MEDIA_HEADER_BYTES, readMediaHeader } from './media-header.ts'
import { isRefusal, MeetingRecordingApiError } from './meeting-recordings-api.ts'
import { isAssembled, isInvalidMedia, isOpen, MEETING_HAS_VIDEO_CODE } from './recording-status.ts'
import { sendMissingParts } from './send-missing-parts.ts'
import { StoredUpload } from './stored-upload.ts'
import { failed, UploadStopped } from './upload-failures.ts'
import type { UploadRun } from './upload-run.ts'

const CREATE_ATTEMPTS = 3
const COMPLETING_POLLS = 5
const COMPLETING_POLL_MS = 2000

type Description = Omit<MeetingRecordingCreateRequest, 'client_recording_id'>

/** Takes a recording's upload from wherever it stands as far as it goes, and answers with the state in which it ends. */
export async function takeUploadSteps(run: UploadRun, recording: UploadableRecording): Promise<MeetingVideoUploadState> {
  const { fileSystem } = run.dependencies
  const { sessionId, root, playbackPath, format } = recording
  const totalBytes = await fileSystem.size(playbackPath)
  const header = readMediaHeader(format, await fileSystem.readRange(playbackPath, 0, Math.min(MEDIA_HEADER_BYTES, totalBytes)))
  // This comes before the stored record is read, so an unrecognized file ends as invalid even if
  // an upload of it was noted.
  if (!header.isRecognized) return failed('invalid-media')
  const stored = new StoredUpload(fileSystem, root)
  if ((await stored.read()).uploaded) return { status: 'uploaded' }

  const description: Description = {
    meeting_id: recording.meetingId,
    media_format: format === 'mp4' ? 'MP4' : 'WEBM',
    file_name: basename(playbackPath),
    bytes_total: totalBytes,
    recording_started_at: recording.createdAt,
    duration_ms: header.durationMs,
    transcript_offset_ms: await readTranscriptOffset(fileSystem, root)
  }
  try {
    let remote = await openRecording(run, stored, sessionId, description)
    if (!isAssembled(remote)) {
      // A recording that is already being assembled gets no more parts, but still passes through
      // complete, which polls it.
      if (remote.status !== 'COMPLETING') await sendMissingParts(run, remote, playbackPath, totalBytes)
      remote = await complete(run, remote.id)
    }
    if (remote.status === 'UPLOAD_FAILED') return failed(isInvalidMedia(remote) ? 'invalid-media' : 'server')
    // If assembly outlasts the polls, the run ends as paused with nothing marked as uploaded, so
    // the next run asks the backend again.
    if (!isAssembled(remote)) return { status: 'paused' }
    await stored.markUploaded()
    return { status: 'uploaded' }
  } catch (error) {
    // An upload that has expired cannot be resumed, so the next run begins a new one.
    if (isRefusal(error, 410)) await stored.note({ attempt: (await stored.read()).attempt + 1 })
    throw error
  }
}

/**
 * A manifest that is missing or unreadable, or an offset that is not a whole number from 0 on,
 * only leaves the offset out; the upload goes on.
 */
async function readTranscriptOffset(fileSystem: UploadFileSystem, root: string): Promise<number | undefined> {
  const manifest = await fileSystem.readJson(join(root, MANIFEST)).catch(() => undefined)
  return isPlainObject(manifest) && isCount(manifest.transcriptOffsetMs) ? manifest.transcriptOffsetMs : undefined
}

/** The backend's recording of this file: the one begun earlier if it can be resumed, else a new one. */
async function openRecording(run: UploadRun, stored: StoredUpload, sessionId: string, description: Description): Promise<MeetingRecording> {
  const { api } = run.dependencies
  let { attempt, recordingId } = await stored.read()
  if (recordingId) {
    const earlier = await api.getRecording(run.session(), recordingId).catch((error: unknown) => {
      // Only a 404 means that the earlier recording is gone. Any other error ends the run, so a
      // passing fault does not lead to a second recording.
      if (!isRefusal(error, 404)) throw error
    })
    // An open recording is resumed only while the file still has the size declared for it, because
    // part sizes and offsets are worked out from that total.
    if (earlier && (isAssembled(earlier) || (isOpen(earlier) && earlier.bytes_total === description.bytes_total))) return earlier
    if (earlier && isInvalidMedia(earlier)) throw new UploadStopped(failed('invalid-media'))
    // The earlier recording is of no use, so the new one needs a client id of its own: after
    // "s1:1" comes "s1:2".
    attempt++
  }
  // If attempt 1 is stored and every id is taken, this tries "s1:1", "s1:2" and "s1:3", then
  // throws the third refusal.
  for (let calls = 1; ; calls++, attempt++) {
    // Unlike note, write lets a failure through, so nothing is created at the backend before the
    // attempt is on disk. It also drops the id of the earlier recording.
    await stored.write({ attempt })
    try {
      const created = await api.createRecording(run.session(), { ...description, client_recording_id: `${sessionId}:${attempt}` })
      await stored.note({ attempt, recordingId: created.id })
      return created
    } catch (error) {
      // A 409 is taken to mean a used client id, unless its code says that the meeting has a
      // video; another id would not help there, so that one is thrown.
      const isIdTaken = isRefusal(error, 409) && error.errorCode !== MEETING_HAS_VIDEO_CODE
      if (!isIdTaken || calls === CREATE_ATTEMPTS) throw error
    }
  }
}

/** Has the parts assembled, and waits a short while for that. */
async function complete(run: UploadRun, recordingId: string): Promise<MeetingRecording> {
  const { api } = run.dependencies
  let remote = await api.completeRecording(run.session(), recordingId).catch(async (error: unknown) => {
    if (error instanceof MeetingRecordingApiError) throw error
    // The request may have arrived, and only its answer got lost.
    const found = await api.getRecording(run.session(), recordingId)
    if (isAssembled(found) || found.status === 'COMPLETING') return found
    throw error
  })
  // Five polls with 2000 ms before each make about 10 seconds of waiting, plus the calls. A pause
  // in between makes run.wait throw.
  for (let polls = 0; remote.status === 'COMPLETING' && polls < COMPLETING_POLLS; polls++) {
    await run.wait(COMPLETING_POLL_MS)
    remote = await api.getRecording(run.session(), recordingId)
  }
  return remote
}
