import type { ActiveLocalSession } from '#packages/openapi-client/operations/index.ts'
import { LocalMeetingSessionService, MeetingService, shapeApiError, type ShapedApiError } from '#packages/openapi-client/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { isUnanswered } from '../../base/session/is-network-error.ts'
import { growingDelay } from '../../base/time/growing-delay.ts'

/** Refusals that are worth another try. */
const PASSING_REFUSALS = [401, 408, 425, 429]

const endings = new Map<string, Promise<unknown>>()

interface Successor {
  sessionId: string
  /** So far into the recording it began. */
  beganMs: number
}

/** The sessions that the backend has lost, as it does when a backup takes its place, and those that are used instead. */
const successors = new Map<string, Successor>()

/** Opens the backend's record of a recording on this device. Answers with the session's id. A refusal names its status. */
export async function startLocalSession(meetingId: string): Promise<string> {
  const answer = await LocalMeetingSessionService.startLocalMeetingSessionApiV1LocalMeetingSessionsStartPost({
    body: { meeting_id: meetingId }
  })
  if (answer.data) return answer.data.session_id
  throw failureOf(answer)
}

/** The session that is used in the place of a lost one. */
export function successorOf(sessionId: string): Successor | undefined {
  const successor = successors.get(sessionId)
  return successor && (successorOf(successor.sessionId) ?? successor)
}

/** The session itself, unless another had to take its place. */
export function currentSessionOf(sessionId: string): string {
  return successorOf(sessionId)?.sessionId ?? sessionId
}

/**
 * Has the meeting's open session, or a new one, take the place of one that the backend seems to have lost. Answers with it, unless
 * that is the very one. It counts as begun after all that its recording has heard, until somebody knows better.
 */
export async function replaceLostSession(sessionId: string, meetingId: string, userId: string): Promise<Successor | undefined> {
  const open = await findOwnLocalSession(meetingId, userId)
  if (open === sessionId) return undefined
  const successor = { sessionId: open ?? (await startLocalSession(meetingId)), beganMs: Infinity }
  successors.delete(successor.sessionId)
  successors.set(sessionId, successor)
  return successor
}

/** Ends a session. Flows that cross share one request, since the backend would refuse the second. A refusal names its status. */
export async function endLocalSession(sessionId: string): Promise<void> {
  const session_id = currentSessionOf(sessionId)
  const send = async () => {
    const answer = await LocalMeetingSessionService.endLocalMeetingSessionApiV1LocalMeetingSessionsEndPost({ body: { session_id } })
    if (!answer.data) throw failureOf(answer)
  }
  const ending = endings.get(session_id) ?? send()
  endings.set(session_id, ending)
  try {
    await ending
  } catch (error) {
    endings.delete(session_id)
    throw error
  }
}

/** The same where nothing depends on it: as long as the backend gives no answer that holds and nobody uses the session, it is asked again. */
export async function tryToEndLocalSession(
  sessionId: string,
  onRefused?: (error: unknown) => void,
  isUsed: () => boolean = () => false,
  attempt = 0
): Promise<void> {
  if (isUsed()) return
  try {
    await endLocalSession(sessionId)
  } catch (error) {
    console.warn('[Recording] Failed to end a local session:', error)
    if (isRefusedForGood(error)) return onRefused?.(error)
    const tryAgain = () => tryToEndLocalSession(sessionId, undefined, isUsed, attempt + 1)
    setTimeout(() => detach(tryAgain(), 'end a session'), growingDelay(attempt))
  }
}

/** The session that this user has open on a meeting. A colleague's is none of this device's business. */
export async function findOwnLocalSession(meetingId: string, userId: string): Promise<string | null> {
  const session = await findLocalSession(meetingId)
  return session?.user_id === userId ? session.session_id : null
}

/** Whether a colleague has a session open on a meeting. */
export async function isRecordedElsewhere(meetingId: string, userId: string): Promise<boolean> {
  const session = await findLocalSession(meetingId)
  return session !== null && session.user_id !== userId
}

async function findLocalSession(meetingId: string): Promise<ActiveLocalSession | null> {
  const answer = await MeetingService.getActiveLocalMeetingSessionApiV1MeetingsMeetingIdActiveLocalSessionGet({
    path: { meeting_id: meetingId }
  })
  if (!answer.response?.ok) throw failureOf(answer)
  return answer.data ?? null
}

function failureOf({ error, response }: { error?: unknown; response?: Response }): unknown {
  return response?.ok === false ? shapeApiError(error, response) : error
}

/** The kind of the backend's refusal, such as "CONFLICT" or "NOT_FOUND". */
export function apiErrorTypeOf(error: unknown): string | undefined {
  return (error as ShapedApiError | null | undefined)?.body?.error_response_type
}

/** Whether the backend could not be reached, or could not answer for now. */
export function isPassing(error: unknown): boolean {
  const status = statusOf(error)
  return isUnanswered(error) || status >= 500 || (status !== 401 && PASSING_REFUSALS.includes(status))
}

/** Whether the backend says no, and would do so again. */
export function isRefusedForGood(error: unknown): boolean {
  const status = statusOf(error)
  return status >= 400 && status < 500 && !PASSING_REFUSALS.includes(status)
}

function statusOf(error: unknown): number {
  return (Object(error) as Partial<ShapedApiError>).status ?? 0
}
