import { rm, rmdir } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import type { DeletedRecordings, MeetingMediaStorageUsage, RecordingIndexEntry, StoredRecording } from '#shared/media/meeting-recording.ts'
import { captureState, serializeActivation } from '../capture/active-capture.ts'
import { stopSession } from '../capture/stop-capture.ts'
import { log } from '../media-state.ts'
import { hasSecondCopy } from '../upload/second-copy.ts'
import { ensureRecordingIndexLoaded, type AccountRecordings } from './account-recordings.ts'
import { byAge } from './meeting-recordings.ts'
import { MEETING_FOLDER_PREFIX, ownsRecordingFolder, recordingFolderBytes } from './recording-folders.ts'
import { isRecordingBusy, stopUpload } from './recording-use.ts'

const MAX_DELETE_SESSIONS = 200

const deletionsWithMeeting = new Set<Promise<void>>()

export async function getStorageUsage(): Promise<MeetingMediaStorageUsage> {
  const recordings: StoredRecording[] = []
  const entries = (await ensureRecordingIndexLoaded()).all.sort(byAge)
  // Side by side, or a slow backend would hold up the answer once for each.
  const copies = await Promise.all(entries.map(({ root }) => hasSecondCopy(root)))
  // One folder at a time leaves the disk to a recording that is running.
  for (const [index, { sessionId, meetingId, createdAt, root }] of entries.entries()) {
    const bytes = await recordingFolderBytes(root)
    recordings.push({ sessionId, meetingId, createdAt, bytes, busy: isRecordingBusy(sessionId), hasCopy: copies[index]! })
  }
  return { usedBytes: recordings.reduce((sum, { bytes }) => sum + bytes, 0), recordings }
}

/** Each of them ends up deleted or failed. */
export async function deleteRecordings(sessionIds: string[]): Promise<DeletedRecordings> {
  if (
    !Array.isArray(sessionIds) ||
    sessionIds.length > MAX_DELETE_SESSIONS ||
    !sessionIds.every((id) => typeof id === 'string' && id !== '')
  )
    throw new Error('invalid recording sessions')
  const account = await ensureRecordingIndexLoaded()
  const outcome: DeletedRecordings = { deletedSessionIds: [], freedBytes: 0, failedSessionIds: [] }
  for (const sessionId of new Set(sessionIds)) {
    const entry = account.completedRecordings.get(sessionId)
    const freedBytes = entry && !isRecordingBusy(sessionId) ? await deleteRecording(account, entry).catch(() => undefined) : undefined
    if (freedBytes === undefined) outcome.failedSessionIds.push(sessionId)
    else outcome.deletedSessionIds.push(sessionId)
    outcome.freedBytes += freedBytes ?? 0
  }
  await forget(account, outcome.deletedSessionIds)
  return outcome
}

/**
 * Deletes what this device has filmed and heard of a meeting that is gone at the backend, also when that is still being exported or
 * uploaded. A quit waits for it.
 */
export function deleteRecordingsOfMeeting(meetingId: string): Promise<void> {
  const deletion = deleteAllOf(meetingId).finally(() => deletionsWithMeeting.delete(deletion))
  deletionsWithMeeting.add(deletion)
  return deletion
}

async function deleteAllOf(meetingId: string): Promise<void> {
  const account = await ensureRecordingIndexLoaded()
  const { capture } = captureState
  if (capture?.identity.meetingId === meetingId) await stopSession(capture.identity.sessionId, 'meeting-ended').catch(() => {})
  // A capture that is being finished is listed only at its end.
  await serializeActivation(() => {})
  const entries = account.all.filter((entry) => entry.meetingId === meetingId && !account.beingDeleted.has(entry.sessionId))
  // From here on no export and no upload of them begins.
  for (const { sessionId } of entries) account.beingDeleted.add(sessionId)
  const outcomes = await Promise.allSettled(
    entries.map(async (entry) => {
      stopUpload(entry.sessionId)
      await account.playbackExports.get(entry.sessionId)?.catch(() => {})
      if ((await deleteRecording(account, entry)) === undefined) throw new Error('not the folder of this recording')
    })
  )
  const deleted = entries.filter((_, place) => outcomes[place]!.status === 'fulfilled')
  if (deleted.length < entries.length) log.warn('Not all recordings of a deleted meeting could be deleted')
  await forget(
    account,
    deleted.map(({ sessionId }) => sessionId)
  )
}

async function forget(account: AccountRecordings, sessionIds: string[]): Promise<void> {
  if (sessionIds.length > 0 && (await account.forgetRecording(...sessionIds))) log.warn('Recording index update after delete failed')
}

/** When the app quits, after it has ended the exports. */
export async function finishDeletions(): Promise<void> {
  await Promise.allSettled(deletionsWithMeeting)
}

async function deleteRecording(account: AccountRecordings, entry: RecordingIndexEntry): Promise<number | undefined> {
  const { root, sessionId } = entry
  account.beingDeleted.add(sessionId)
  try {
    if (!(await ownsRecordingFolder(entry))) return undefined
    const bytes = await recordingFolderBytes(root)
    await rm(root, { recursive: true, force: true, maxRetries: 2 })
    // The meeting's folder goes only when it is empty.
    if (basename(dirname(root)).startsWith(MEETING_FOLDER_PREFIX)) await rmdir(dirname(root)).catch(() => {})
    account.drop(entry)
    return bytes
  } finally {
    account.beingDeleted.delete(sessionId)
  }
}
