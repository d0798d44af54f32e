import { MeetingService } from '#packages/openapi-client/index.ts'
import { isUnsent } from '../../../../base/session/is-network-error.ts'
import { invalidateMeetingCaches } from '../../../meeting-records/meeting-caches.ts'
import { bindLocalDraftToMeeting } from '../../../notes/drafts/draft-registry.ts'
import { meetingRouteIdForLocalDraft } from '../../../notes/drafts/draft-route.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { resolveTranscriptionKeyterms } from '../../../recording/keyterms/use-resolve-transcription-keyterms.ts'
import { endLocalSession, findOwnLocalSession, startLocalSession } from '../../../recording/local-sessions.ts'
import { startNativeRecording } from '../../../recording/native-recording.ts'
import { announceStart } from '../../../recording/starting/hear-ahead.ts'
import { startLater } from '../../../recording/starting/start-later.ts'
import { stopSignalOf, wantRecordingOf } from '../../../recording/starting/wanted-notes.ts'
import { useActiveRecordingStore } from '../../../recording/state/active-recording-store.ts'
import { recordingInTheWay } from '../../../recording/state/recording-replacement-store.ts'
import { runAsEnding } from '../../../recording/state/recording-work-store.ts'
import { pushTitleQuietly } from './use-draft-title.ts'

/**
 * Gives a draft its meeting and, if the user has only just begun it, a recording. Whatever an earlier run has made is used again. When
 * only the connection is lacking, it is done as soon as that is back.
 */
export async function provisionDraft(draft: LocalNoteDraft): Promise<void> {
  const stop = stopSignalOf(draft)
  if (!isToBeRecorded(draft)) {
    await makeMeeting(draft)
    // Its button may have been pressed meanwhile.
    if (stopSignalOf(draft) === stop) return
  }
  await makeRecordedMeeting(draft)
}

/** The user wants the recording after all while the backend is still asked for the note's meeting. It follows in the same run. */
export async function recordWhenProvisioned(draft: LocalNoteDraft): Promise<void> {
  wantRecordingOf(draft)
  const meetingId = meetingRouteIdForLocalDraft(draft.draftId)
  const endStart = announceStart({ meetingId, title: draft.getSnapshot().title, action: 'start' })
  // The page that has begun the run tells of its failure.
  await draft.beginProvisioning(() => provisionDraft(draft)).catch(() => undefined)
  endStart()
}

/** What is said from now on is kept for it. */
async function makeRecordedMeeting(draft: LocalNoteDraft): Promise<void> {
  const routeId = meetingRouteIdForLocalDraft(draft.draftId)
  const { meetingId, title } = draft.getSnapshot()
  const endStart = announceStart({ meetingId: meetingId ?? routeId, title, action: 'start' })
  try {
    const madeId = await makeMeeting(draft)
    if (!stopSignalOf(draft).aborted) await runAsEnding(() => record(draft, madeId))
  } catch (error) {
    if (!(await isDoneLater(draft, error))) throw error
  } finally {
    endStart()
  }
}

async function isDoneLater(draft: LocalNoteDraft, error: unknown): Promise<boolean> {
  const { meetingId, title: meetingTitle, meetingCreateAttempted } = draft.getSnapshot()
  if (stopSignalOf(draft).aborted) return false
  if (meetingId) return await startLater({ meetingId, meetingTitle, mode: 'adhoc' }, error)
  if (meetingCreateAttempted) return false
  const start = { meetingId: meetingRouteIdForLocalDraft(draft.draftId), meetingTitle, mode: 'adhoc' as const }
  return await startLater(start, error, () => draft.beginProvisioning(() => provisionDraft(draft)))
}

/** Answers with the meeting, which may be there already. */
async function makeMeeting(draft: LocalNoteDraft): Promise<string> {
  const meetingId = draft.getSnapshot().meetingId ?? (await createMeeting(draft))
  bindLocalDraftToMeeting(draft, meetingId)
  pushTitleQuietly(draft)
  return meetingId
}

/** The user has only just begun it, and has neither stopped it since nor begun another recording. */
function isToBeRecorded(draft: LocalNoteDraft): boolean {
  if (!draft.createdLocallyThisSession || stopSignalOf(draft).aborted) return false
  const inTheWay = recordingInTheWay()
  return !inTheWay || inTheWay.meetingId === meetingRouteIdForLocalDraft(draft.draftId)
}

/** A request that may have arrived is never sent again: it would make a second meeting. */
async function createMeeting(draft: LocalNoteDraft): Promise<string> {
  const { title, meetingCreateAttempted } = draft.getSnapshot()
  if (!draft.createdLocallyThisSession || meetingCreateAttempted) {
    throw new Error('Kiroa could not confirm whether this note already created a meeting.')
  }
  draft.markMeetingCreateAttempted()
  await draft.flushPendingSave()

  const { data, error, response } = await MeetingService.createAdhocMeetingApiV1MeetingsCreateAdhocPost({
    body: { title, origin_platform: 'DESKTOP' }
  })
  if (!data) {
    const isRefused = response && response.status >= 400 && response.status < 500
    if (isRefused || isUnsent(error)) {
      draft.markMeetingCreateRefused()
      draft.markProvisioningRetryable()
    }
    throw error
  }
  draft.markTitleSynced(title, null)
  return data.meeting_id
}

async function record(draft: LocalNoteDraft, meetingId: string): Promise<void> {
  try {
    if (await isBeingRecorded(meetingId)) return
  } catch (error) {
    draft.markProvisioningRetryable()
    throw error
  }
  const keyterms = resolveTranscriptionKeyterms(meetingId, draft.orgId)
  const stop = stopSignalOf(draft)
  const active = useActiveRecordingStore.getState()
  active.setStarting({ meetingId, title: draft.getSnapshot().title, startedAt: Date.now(), action: 'start' })

  let sessionId: string | undefined
  try {
    sessionId = await openSession(draft, meetingId)
    // Another recording may have begun while the backend was asked.
    await isBeingRecorded(meetingId)
    const { title } = draft.getSnapshot()
    const start = { meetingId, mode: 'adhoc' as const, keyterms: keyterms.snapshot(), meetingTitle: title, sessionId }
    if (!stop.aborted && (await startNativeRecording(start)) === 'started') {
      return active.confirmStarting({ meetingId, title, startedAt: Date.now() })
    }
    active.clearStarting(meetingId)
    await giveUpSession(draft, sessionId)
  } catch (error) {
    active.clearStarting(meetingId)
    if (sessionId && (await giveUpSession(draft, sessionId))) draft.markProvisioningRetryable()
    throw error
  } finally {
    // The meeting's status and its active session have changed.
    invalidateMeetingCaches()
  }
}

/** Where an earlier request may have opened a session, the backend says whether it did. */
async function openSession(draft: LocalNoteDraft, meetingId: string): Promise<string> {
  const openSessionId = draft.getSnapshot().sessionCreateAttempted ? await findOwnLocalSession(meetingId, draft.ownerId) : null
  draft.markSessionCreateAttempted()
  await draft.flushPendingSave()
  const sessionId = openSessionId ?? (await startLocalSession(meetingId))
  draft.setSessionId(sessionId)
  return sessionId
}

/** Ends a session in which nothing came to be recorded. False when the backend does not confirm that. */
async function giveUpSession(draft: LocalNoteDraft, sessionId: string): Promise<boolean> {
  try {
    await endLocalSession(sessionId)
    draft.clearSessionAfterConfirmedEnd(sessionId)
    return true
  } catch (error) {
    console.warn('The session of a recording that did not start was not ended:', error)
    return false
  }
}

/** Whether the main process records this meeting. Fails when it records another. */
async function isBeingRecorded(meetingId: string): Promise<boolean> {
  const { isRecording, currentMeetingId } = await window.desktopBridge.recording.getState()
  if (isRecording && currentMeetingId !== meetingId) throw new Error('Another recording is already active.')
  return isRecording
}
