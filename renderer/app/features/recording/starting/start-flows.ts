import { translate } from '#packages/i18n/index.ts'
import type { RecordingResumption } from '#shared/recording/recording-events.ts'
import type { RecordingMode } from '#shared/recording/recording-state.ts'
import { invalidateMeetingCaches } from '../../meeting-records/meeting-caches.ts'
import type { KeytermResolution } from '../keyterms/keyterm-resolution.ts'
import { apiErrorTypeOf, isRecordedElsewhere, isRefusedForGood, tryToEndLocalSession } from '../local-sessions.ts'
import { showRecordingRefused } from '../interruption-notices.ts'
import { startNativeRecording, stopNativeRecording } from '../native-recording.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { isWaitingToRecord } from '../state/native-capture.ts'
import { isRecordingLive, useRecordingStore } from '../state/recording-store.ts'
import { runAsEnding } from '../state/recording-work-store.ts'
import { tellFailure } from '../tell-failure.ts'
import { openFreshSession } from './open-fresh-session.ts'
import {
  beginPress,
  discardRecording,
  endPress,
  isWanted,
  keepRefusedWords,
  type Press,
  type PressedStart,
  pressOn,
  startLater,
  withdraw
} from './presses.ts'

/** The main process wants it by itself, perhaps only to have written down what was said before the recording was stopped. */
type Unasked = Pick<PressedStart, 'isUnasked' | 'isOver'> & Pick<RecordingResumption, 'sessionId'>

interface MeetingStart {
  meetingId: string
  userId: string
  title: string | undefined
  keyterms: KeytermResolution
}

/** Records the meeting of a calendar event, and tells the user when it cannot. */
export async function startCalendarEventRecording(start: MeetingStart): Promise<void> {
  const { meetingId, userId } = start
  await whileStarting(start, { mode: 'calendar_event', action: 'start' }, async (press) => {
    try {
      const sessionId = await openFreshSession(meetingId, userId)
      return await recordInSession(press, sessionId, () => startShownAtOnce(start, sessionId))
    } catch (error) {
      if (!(await startLater(press, error))) tellStartFailure(error)
      return false
    }
  })
}

/**
 * Records a meeting from its own control, for the first time or again, and tells the user when it cannot, unless nobody has asked.
 * Answers whether it records.
 */
export function startAdhocRecording(
  start: MeetingStart,
  mode: RecordingMode,
  { sessionId: known, ...how }: Unasked = {}
): Promise<boolean> {
  const { meetingId, userId, title, keyterms } = start
  const { isUnasked } = how
  return whileStarting(start, { mode, action: 'resume', ...how }, async (press) => {
    const sessionId = await openFreshSession(meetingId, userId, known).catch(async (error: unknown) => {
      if (isUnasked) await giveUpIfRefused(start, how.isOver, error)
      else if (!(await startLater(press, error))) tellSessionFailure(error)
    })
    if (!sessionId) return false
    try {
      const isStarted = await recordInSession(press, sessionId, () =>
        startNativeRecording({ meetingId, mode, keyterms: keyterms.snapshot(), meetingTitle: title, sessionId })
      )
      if (isStarted) useActiveRecordingStore.getState().confirmStarting({ meetingId, title, startedAt: Date.now() })
      return isStarted
    } catch (error) {
      if (!isUnasked && !(await startLater(press, error)))
        tellStartFailure(error, translate('desktop:recording.captureFailed', 'Microphone or audio capture failed.'))
      return false
    }
  })
}

/** Shows the meeting as starting while the flow runs, and answers as the flow does: whether it records. */
async function whileStarting(
  { meetingId, title }: MeetingStart,
  how: Omit<PressedStart, 'meetingId' | 'meetingTitle'>,
  flow: (press: Press) => Promise<boolean>
): Promise<boolean> {
  const underWay = pressOn(meetingId)
  if (underWay && how.isUnasked) return false
  const press = beginPress({ meetingId, meetingTitle: title ?? null, ...how })
  // A second start would take the session of the first for a stale one. That goes on, also if it was stopped.
  if (underWay) return false
  // A start that is stopped still has to end its session.
  const isStarted = await runAsEnding(() => flow(press))
  // The main process asks again for what it wants by itself.
  if (isStarted || how.isUnasked) endPress(press)
  else withdraw(press)
  // The meeting's status and its active session have changed.
  invalidateMeetingCaches()
  return isStarted
}

/** A session in which nothing comes to be recorded any more is ended again. */
async function recordInSession(press: Press, sessionId: string, record: () => Promise<'started' | 'stopped'>): Promise<boolean> {
  let isStarted = false
  try {
    // The user may wish otherwise before the backend has answered.
    isStarted = isWanted(press) && (await record()) === 'started'
    return isStarted
  } finally {
    if (!isStarted) await tryToEndLocalSession(sessionId)
  }
}

/** The store has the recording before the main process does, which learns the session from the store's mirror. */
async function startShownAtOnce({ meetingId, title, keyterms }: MeetingStart, sessionId: string): Promise<'started' | 'stopped'> {
  const start = { meetingId, mode: 'calendar_event' as const, keyterms: keyterms.snapshot(), meetingTitle: title }
  if (pressOn(meetingId)?.isOver) return await startNativeRecording({ ...start, sessionId })
  const recording = useRecordingStore.getState()
  // Another start was quicker, and the store shows that one now.
  if (isRecordingLive(recording)) throw new Error('Another recording is already active')
  recording.setRecordingStarted(`deepgram-calendar-${Date.now()}`, Date.now(), meetingId, 'calendar_event', title)
  recording.setSessionSynced(sessionId)
  const { activationSequence } = useRecordingStore.getState()

  let outcome: 'started' | 'stopped' | undefined
  try {
    return (outcome = await startNativeRecording(start))
  } finally {
    // Nothing was recorded, so there is nothing to resume.
    if (outcome !== 'started' && recording.setRecordingEnded(activationSequence)) recording.clearPausedMeeting()
    // Until it is known whether it is tried again, it is heard.
    const isHeard = !outcome && pressOn(meetingId)?.isOver === false
    if (isHeard) useActiveRecordingStore.getState().setStarting({ meetingId, title, startedAt: Date.now(), action: 'start' })
  }
}

/** Nothing more is heard for what the backend refuses. What was said waits for as long as there is a meeting for it. */
async function giveUpIfRefused({ meetingId, userId }: MeetingStart, isOver: boolean | undefined, error: unknown): Promise<void> {
  if (!isRefusedForGood(error)) return
  const type = apiErrorTypeOf(error)
  // The user's own earlier session may still be open, or end just now. The next try ends it.
  const isOwnConflict = type === 'CONFLICT' && !(await isRecordedElsewhere(meetingId, userId).catch(() => false))
  if (isOwnConflict || !isWaitingToRecord(meetingId)) return
  if (type === 'NOT_FOUND') discardRecording(meetingId)
  else if (isOver) return await keepRefusedWords(meetingId, type)
  else await stopNativeRecording(meetingId)
  showRecordingRefused(type)
}

function tellStartFailure(error?: unknown, fallback?: string): void {
  tellFailure(translate('desktop:recording.startFailed', 'Failed to start recording'), error, fallback)
}

function tellSessionFailure(error: unknown): void {
  if (apiErrorTypeOf(error) !== 'CONFLICT') return tellStartFailure()
  tellFailure(
    translate('desktop:recording.sessionExists.title', 'Active session exists'),
    undefined,
    translate(
      'desktop:recording.sessionExists.description',
      "There's already an active session for this meeting. End current session and try again."
    )
  )
}
