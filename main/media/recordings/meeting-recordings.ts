/*
 * Answers which recordings a meeting has, by joining the loaded index with the capture that is not
 * finished yet. Both lookups wait for the index first and look at the capture afterwards, so they
 * see its state after the wait.
 */
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { captureState, unfinishedCapture } from '../capture/active-capture.ts'
import { mediaState } from '../media-state.ts'
import { ensureRecordingIndexLoaded } from './account-recordings.ts'

export async function getLatestRecording(meetingId: string): Promise<RecordingIndexEntry | null> {
  const { all } = await ensureRecordingIndexLoaded()
  return pendingRecording(meetingId) ?? all.findLast((entry) => entry.meetingId === meetingId) ?? null
}

/** The oldest first, with the one that is being made. */
export async function listRecordingsForMeeting(meetingId: string): Promise<RecordingIndexEntry[]> {
  const { all } = await ensureRecordingIndexLoaded()
  const pending = pendingRecording(meetingId)
  // The session may already be listed while its capture still counts as unfinished. The pending
  // form wins, so it doesn't appear twice.
  const finished = all.filter((entry) => entry.meetingId === meetingId && entry.sessionId !== pending?.sessionId)
  return [...finished, ...(pending ? [pending] : [])].sort(byAge)
}

/**
 * Compares the creation times as text; the session id settles equal ones, so the order stays
 * stable between calls.
 */
export function byAge(a: RecordingIndexEntry, b: RecordingIndexEntry): number {
  return a.createdAt.localeCompare(b.createdAt) || a.sessionId.localeCompare(b.sessionId)
}

function pendingRecording(meetingId: string): RecordingIndexEntry | undefined {
  const capture = unfinishedCapture()
  // A capture begun under another identity epoch is left out, as is one for another meeting.
  if (capture?.identityEpoch !== mediaState.identityEpoch || capture.identity.meetingId !== meetingId) return undefined
  return { ...capture.identity, partial: false, status: capture === captureState.capture ? 'recording' : 'finalizing' }
}
