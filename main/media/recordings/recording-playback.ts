/*
 * Turns a finalized capture into a playback file that a page can show, and resolves the addresses
 * handed out for it. A request picks an entry of the account's index, then either returns the
 * playback remembered there or makes one: find or export the file, check it, give it an address,
 * store it on the entry and tell the main window. The entry and the account's map of running
 * exports are the shared state. Raw capture is pruned along the way, and a failed prune is logged
 * without costing the caller the playback.
 */
import { basename } from 'node:path'
import { ffmpegProgram } from '#native/ffmpeg/ffmpeg-program.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { MeetingMediaPlayback, RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { unfinishedCapture } from '../capture/active-capture.ts'
import { exportError, FOLDER_UNUSABLE } from '../export/export-error.ts'
import type { ExportResult } from '../export/export-run.ts'
import { exportMeetingPlayback, pruneRawCapture } from '../export/playback-export.ts'
import { log, mediaState } from '../media-state.ts'
import { redactedExportReason } from '../redacted-reason.ts'
import { errorCode } from '../session/disk.ts'
import { playbackName } from '../session/session-folder.ts'
import { shareWork } from '../share-work.ts'
import { recordingFormat } from '../value-checks.ts'
import { accountRecordings, ensureRecordingIndexLoaded, type AccountRecordings } from './account-recordings.ts'
import { getCompletedPlayback, isOutOfReach } from './recording-folders.ts'

/** The playback of a recording, or of the last one, exported if need be. */
export async function exportPlayback(sessionId: string | undefined): Promise<MeetingMediaPlayback> {
  if (!mediaState.featureEnabled) throw new Error('no finalized capture to export')
  if (unfinishedCapture()) throw new Error('finish recording before exporting playback')
  // The declared type does not bind a caller at run time, so anything but a string or undefined is
  // refused before the index is loaded.
  if (sessionId !== undefined && typeof sessionId !== 'string') throw new Error('invalid recording session')
  const account = await ensureRecordingIndexLoaded()
  // Without an id the entry is matched by folder, the account's last output root; with one, by
  // session id alone.
  const recording = account.all.find((entry) =>
    sessionId === undefined ? entry.root === account.lastOutputRoot : entry.sessionId === sessionId
  )
  // A recording that is being deleted counts as missing, or an export could start in a folder that
  // is about to go.
  if (!recording || account.beingDeleted.has(recording.sessionId))
    throw new Error(sessionId === undefined ? 'no finalized capture to export' : 'no matching finalized capture')
  // The map of exports also makes a recording busy for deleteRecordings, and deleteAllOf waits for
  // the promise it finds there. So work has to be entered under the session id.
  if (!recording.playback || account.playbackExports.has(recording.sessionId))
    return await shareWork(account.playbackExports, recording.sessionId, () => makePlayback(account, recording))
  // The playback exists already, so this is another chance to free the raw capture if an earlier
  // prune failed.
  await pruneRawCaptureQuietly(recording.root)
  return recording.playback
}

/** The file behind an address that a page was given. */
export function resolveMeetingMediaPreviewPath(url: string): string | null {
  return mediaState.featureEnabled ? accountRecordings().previewTokens.resolve(url) : null
}

async function makePlayback(account: AccountRecordings, recording: RecordingIndexEntry): Promise<MeetingMediaPlayback> {
  const { root, sessionId, recordingId, meetingId } = recording
  // Read before the first wait. If the value has changed by the time the file is there, the
  // playback is neither stored nor announced.
  const { identityEpoch } = mediaState
  const format = recordingFormat(recording)
  const exported = await findOrExport(recording)
  if (basename(exported.path) !== playbackName(format)) throw new Error('Playback export format did not match the recording format')
  // Raw capture goes only once the source tracks are complete; with another status it stays on
  // disk.
  if (exported.sourceTracks?.status === 'complete') await pruneRawCaptureQuietly(root)
  // Nothing is waited for from here on: the page that hears of the playback finds the recording free for its upload.
  if (identityEpoch !== mediaState.identityEpoch) throw new Error('recording access was revoked')
  const playback = {
    ...exported,
    url: account.previewTokens.previewUrl(recording, exported.path),
    sessionId,
    recordingId,
    format,
    meetingId
  }
  // With failed source tracks the page still gets this playback, but the entry does not take it
  // over. If the entry had none, the next request runs makePlayback again.
  if (exported.sourceTracks?.status !== 'failed') recording.playback = playback
  sendToPage(getMainWindow(), IPC_CHANNELS.MEETING_MEDIA_EVENT, { type: 'playback-ready', sessionId, meetingId, playback })
  return playback
}

async function findOrExport(recording: RecordingIndexEntry): Promise<ExportResult> {
  // The folder check sits inside the try, so its error is logged like a failed export and then
  // reaches the caller.
  try {
    // The export would miss its manifest, which tells the page that the video is gone for good.
    if (await isOutOfReach(recording.root)) throw exportError(FOLDER_UNUSABLE)
    // A finished playback found for the recording is taken first; the export runs only when there
    // is none.
    return (await getCompletedPlayback(recording)) ?? (await exportMeetingPlayback(recording.root, { ffmpegPath: ffmpegProgram() }))
  } catch (error) {
    log.child({ reason: redactedExportReason(error, recording.root) }).warn('Meeting playback export failed')
    throw error
  }
}

async function pruneRawCaptureQuietly(root: string): Promise<void> {
  try {
    const result = await pruneRawCapture(root)
    if (result.pruned && result.freedBytes > 0) log.child({ freedBytes: result.freedBytes }).info('Pruned raw meeting capture')
  } catch (error) {
    // Logged and swallowed, so callers need no catch of their own. Only the error code is written
    // down.
    log.child({ code: errorCode(error) ?? 'unknown' }).warn('Raw meeting capture prune failed')
  }
}
