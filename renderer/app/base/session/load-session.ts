import { readStoredJson, storeText } from '../storage/page-storage.ts'
import { TimeoutError, withTimeout } from '../time/with-timeout.ts'
import type { DesktopSession } from './desktop-session.ts'
import { type AttemptCounter, fetchSession, NetworkError, ServerError, toSession, UnauthorizedError } from './fetch-session.ts'

const SESSION_FETCH_TIMEOUT_MS = 10_000
export const LAST_SESSION_KEY = 'last-session'

/** Loads the user's record. Whoever has none is signed out. */
export async function loadSession(attempts: AttemptCounter): Promise<DesktopSession> {
  const session = await withTimeout(fetchSession(attempts), SESSION_FETCH_TIMEOUT_MS)
  storeText(sessionStorage, LAST_SESSION_KEY, JSON.stringify(session))
  return session
}

/**
 * The same user's record from before a reload, for a load that failed in mid-recording: signing out would end the recording. When the
 * backend has really refused the user, the main process says so itself.
 */
export async function findSessionToRecordOn(error: unknown): Promise<DesktopSession | undefined> {
  const mayPass = [NetworkError, ServerError, UnauthorizedError, TimeoutError].some((kind) => error instanceof kind)
  if (!mayPass) return undefined
  const { auth, recording } = window.desktopBridge
  try {
    const [{ isRecording, isInterrupted }, signedIn] = await Promise.all([recording.getState(), auth.getSession()])
    const last = toSession(readStoredJson(sessionStorage, LAST_SESSION_KEY))
    const isSame = last.user.id === signedIn?.userId && last.organization_id === signedIn.orgId
    return isSame && (isRecording || isInterrupted) ? last : undefined
  } catch {
    return undefined
  }
}
