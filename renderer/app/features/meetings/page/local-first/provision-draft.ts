import { MeetingService, shapeApiError } from '#packages/openapi-client/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { wait } from '../../../../base/time/wait.ts'
import { TimeoutError } from '../../../../base/time/with-timeout.ts'
import { useChatInstanceStore } from '../../../chat-state/chat-instance-store.ts'
import { useDockStore } from '../../../dock-state/dock-store.ts'
import { invalidateMeetingCaches } from '../../../meeting-records/meeting-caches.ts'
import { useRecentlyViewedMeetingsStore } from '../../../meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { bindLocalDraftToMeeting } from '../../../notes/drafts/draft-registry.ts'
import { hasWords } from '../../../notes/drafts/draft-preview.ts'
import { draftIdOfRoute, meetingRouteIdForLocalDraft } from '../../../notes/drafts/draft-route.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { getOrRestoreLocalNoteDraft } from '../../../notes/drafts/open-draft.ts'
import { endLeftSession, isRecordingWanted } from '../../../recording/ending/end-left-session.ts'
import { resolveTranscriptionKeyterms } from '../../../recording/keyterms/use-resolve-transcription-keyterms.ts'
import { endLocalSession, findOwnLocalSession, isPassing, isRefusedForGood, startLocalSession } from '../../../recording/local-sessions.ts'
import { startNativeRecording, stopNativeRecording } from '../../../recording/native-recording.ts'
import {
  beginPress,
  endPress,
  isWanted,
  keepRefusedWords,
  noteMeetingMade,
  type Press,
  pressOn,
  startLater,
  withdraw
} from '../../../recording/starting/presses.ts'
import { useActiveRecordingStore } from '../../../recording/state/active-recording-store.ts'
import { isWaitingToRecord } from '../../../recording/state/native-capture.ts'
import { runAsEnding } from '../../../recording/state/recording-work-store.ts'
import { pushTitleQuietly } from './use-draft-title.ts'

const LATE_ANSWER_MS = 5000

/**
 * Gives a draft its meeting and, if its button was pressed and nothing else since, a recording. Whatever an earlier run has made is used
 * again, and a run that is under way is shared. When only the connection is lacking, it is done as soon as that is back.
 */
export function provisionDraft(draft: LocalNoteDraft): Promise<void> {
  return draft.provisioning.begin(() => provision(draft))
}

async function provision(draft: LocalNoteDraft): Promise<void> {
  let press: Press | undefined
  try {
    const meetingId = await makeMeeting(draft)
    // The button may have been pressed, or a Stop, while the backend was asked.
    const pressed = (press = pressOn(meetingId))
    if (pressed) await runAsEnding(() => record(draft, pressed))
  } catch (error) {
    if (!draft.getSnapshot().meetingId) draft.provisioning.markRetryable()
    if (!(await isDoneLater(draft, error))) throw error
  } finally {
    // Only the press of this run: a user who has come back to the meeting since has made another one.
    press ??= pressOfDraft(draft)
    if (press) withdraw(press)
  }
}

/** The same for a note that the main process wants to record, also when an earlier page has begun it. */
export async function makeMeetingOf(orgId: string, userId: string, noteId: string): Promise<void> {
  const draft = getOrRestoreLocalNoteDraft(orgId, userId, draftIdOfRoute(noteId)!)
  await provisionDraft(draft).catch(() => undefined)
}

/** The user wants the recording after all while the backend is still asked for the note's meeting. It follows in the same run. */
export async function recordWhenProvisioned(draft: LocalNoteDraft): Promise<void> {
  const press = pressForDraft(draft)
  // The page that has begun the run tells of its failure.
  await provisionDraft(draft).catch(() => undefined)
  withdraw(press)
}

/** The user has pressed the button that records the note. */
export function pressForDraft(draft: LocalNoteDraft): Press {
  const { meetingId, title } = draft.getSnapshot()
  return beginPress({ meetingId: meetingId ?? routeIdOf(draft), meetingTitle: title, mode: 'adhoc', action: 'start' })
}

function pressOfDraft(draft: LocalNoteDraft): Press | undefined {
  return pressOn(draft.getSnapshot().meetingId ?? routeIdOf(draft))
}

function routeIdOf({ draftId }: LocalNoteDraft): string {
  return meetingRouteIdForLocalDraft(draftId)
}

async function isDoneLater(draft: LocalNoteDraft, error: unknown): Promise<boolean> {
  const { meetingId } = draft.getSnapshot()
  const press = pressOfDraft(draft)
  if (!meetingId && isRefusedForGood(error)) {
    const noteId = routeIdOf(draft)
    if (press) await startLater(press, error)
    if (!press && !isWaitingToRecord(noteId)) return false
    // The meeting that is started from the note after all gets what was kept.
    await stopNativeRecording(noteId)
    await keepRefusedWords(noteId)
    return false
  }
  if (press) return await startLater(press, error)
  // After a Stop, the main process still wants a meeting for what was said, and an earlier note is sent by itself.
  return isPassing(error) && (!draft.createdLocallyThisSession || isWaitingToRecord(meetingId ?? routeIdOf(draft)))
}

/** Answers with the meeting, which may be there already. */
async function makeMeeting(draft: LocalNoteDraft): Promise<string> {
  const meetingId = draft.getSnapshot().meetingId ?? (await createMeeting(draft))
  stopIfLeft(draft)
  bindLocalDraftToMeeting(draft, meetingId)
  const noteId = routeIdOf(draft)
  // A crash must not leave what was said in this meeting, and have the note make another. A start that is shown goes on meanwhile.
  const saving = draft.flushPendingSave()
  if (!pressOn(noteId)) await saving
  noteMeetingMade(noteId, meetingId)
  // What the user has open and has typed there stays.
  useDockStore.getState().meetingMade(noteId, meetingId)
  useChatInstanceStore.getState().meetingMade(noteId, meetingId)
  pushTitleQuietly(draft)
  return meetingId
}

/** Nothing of a note may be sent in the name of the next user. */
function stopIfLeft(draft: LocalNoteDraft): void {
  if (draft.isReleased) throw new Error('The user of this note has signed out.')
}

/** When an answer was lost, its meeting stays empty and is in no list. To look for it could find that of another note. */
async function createMeeting(draft: LocalNoteDraft): Promise<string> {
  const noteId = routeIdOf(draft)
  const isWanted = draft.createdLocallyThisSession || pressOn(noteId) !== undefined || isWaitingToRecord(noteId) || hasWords(draft)
  // Whoever only looks at an empty note wants none.
  if (!isWanted) throw new Error('Kiroa could not confirm whether this note already created a meeting.')
  stopIfLeft(draft)
  const { title } = draft.getSnapshot()
  const creation = MeetingService.createAdhocMeetingApiV1MeetingsCreateAdhocPost({ body: { title, origin_platform: 'DESKTOP' } })
  const { data, error, response } = await Promise.race([creation, failAfterNetworkChange()])
  if (!data) throw response ? shapeApiError(error, response) : error
  draft.title.markSynced(title, null)
  return data.meeting_id
}

/** The answer that was on its way through the last network may never come, and nothing says so. */
async function failAfterNetworkChange(): Promise<never> {
  await new Promise((resolve) => addEventListener('online', resolve, { once: true }))
  await wait(LATE_ANSWER_MS)
  throw new TimeoutError('The backend did not answer')
}

async function record(draft: LocalNoteDraft, press: Press): Promise<void> {
  const { meetingId } = press
  const keyterms = resolveTranscriptionKeyterms(meetingId, draft.orgId)
  const active = useActiveRecordingStore.getState()
  if (!press.isOver) active.setStarting({ meetingId, title: draft.getSnapshot().title, startedAt: Date.now(), action: 'start' })

  let sessionId: string | undefined
  try {
    sessionId = await openSession(draft, meetingId)
    const { title } = draft.getSnapshot()
    const start = { meetingId, mode: 'adhoc' as const, keyterms: keyterms.snapshot(), meetingTitle: title, sessionId }
    if (isWanted(press) && (await startNativeRecording(start)) === 'started') {
      active.confirmStarting({ meetingId, title, startedAt: Date.now() })
      return endPress(press)
    }
    await giveUpSession(draft, sessionId)
  } catch (error) {
    if (sessionId && (await giveUpSession(draft, sessionId))) draft.provisioning.markRetryable()
    throw error
  } finally {
    // The meeting's status and its active session have changed.
    invalidateMeetingCaches()
  }
}

/** A meeting that was never recorded is in no list, and its user would not find the note again. */
export async function countAsHeld(draft: LocalNoteDraft, meetingId: string): Promise<void> {
  try {
    const sessionId = await openSession(draft, meetingId)
    // Its user may have pressed the button meanwhile.
    if (!isRecordingWanted(meetingId)) await giveUpSession(draft, sessionId)
  } catch (error) {
    // What was said for it is being written down just now, or the user may not record.
    if (!isRefusedForGood(error)) throw error
    // In the second case it stays out of all lists but this one.
    useRecentlyViewedMeetingsStore.getState().addMeeting({ id: meetingId, title: draft.getSnapshot().title, source: 'desktop' })
  }
}

/** Where an earlier request may have opened a session, the backend says whether it did. */
async function openSession(draft: LocalNoteDraft, meetingId: string): Promise<string> {
  const openSessionId = draft.getSnapshot().sessionCreateAttempted ? await findOwnLocalSession(meetingId, draft.ownerId) : null
  draft.identity.markSessionCreateAttempted()
  await draft.flushPendingSave()
  const sessionId = openSessionId ?? (await startLocalSession(meetingId))
  draft.identity.setSessionId(sessionId)
  return sessionId
}

/** Ends a session in which nothing came to be recorded. False when the backend does not confirm that. */
async function giveUpSession(draft: LocalNoteDraft, sessionId: string): Promise<boolean> {
  try {
    await endLocalSession(sessionId)
    draft.identity.clearSessionAfterConfirmedEnd(sessionId)
    return true
  } catch (error) {
    console.warn('The session of a recording that did not start was not ended:', error)
    detach(endLeftSession(draft.getSnapshot().meetingId!, draft.ownerId), 'end the session of a recording that did not start')
    return false
  }
}
