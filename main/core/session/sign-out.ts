import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { RECORDING_END_LIMIT_MS } from '#shared/recording/recording-state.ts'
import { sendToPage } from '../channels/send-to-page.ts'
import { detach } from '../detach.ts'
import { addAuthBreadcrumb, clearErrorReportUser } from '../errors/error-reporting.ts'
import { getMainWindow } from '../main-window/current-main-window.ts'
import { withinLimit } from '../within-limit.ts'
import { AUTH_EVENTS, authEmitter } from './auth-events.ts'
import { log } from './auth-log.ts'
import { isSessionRefused } from './fetch-desktop-api.ts'
import { clearStoredSession, getSession, getToken, hasStoredToken } from './stored-session.ts'

interface Activity {
  /** Completes "Failed to …" in the log. */
  label: string
  end: (hasExpired: boolean) => Promise<unknown>
  continuation?: Continuation | undefined
}

/** For an activity that an expired session only interrupts. */
export interface Continuation {
  isUnderWay: () => boolean
  /** A sentence for the sign-in page, on what happens after the next sign-in. */
  afterExpiry: string
}

const activities: Activity[] = []
let signOutUnderWay: Promise<void> | undefined

/**
 * Names something that has to come to its end while its user is still signed in, such as a recording. It is asked to at every
 * sign-out, so `end` does nothing when there is nothing to end. A user who signs out waits for it, though not for ever; an
 * expired session is gone while it still ends.
 */
export function endBeforeSignOut(label: string, end: Activity['end'], continuation?: Continuation): void {
  activities.push({ label, end, continuation })
}

/**
 * Signs out, always in this order: what the user has running ends, the session is forgotten, and whoever listens to
 * `LOGOUT` forgets the user too.
 */
export function logout(): Promise<void> {
  signOutUnderWay ??= endActivities(false)
    .then(() => forgetUser())
    .finally(() => (signOutUnderWay = undefined))
  return signOutUnderWay
}

/** Settles when no sign-out is under way, so that a new session is not taken for the one that is ending. */
export async function whenSignedOut(): Promise<void> {
  await signOutUnderWay
}

/**
 * Signs out at once because the backend has refused the token, or because a request found no session. A sign-in that has come
 * since then stays, and so does one whose token can't be read at the moment: the key may only be locked. While a meeting is being
 * recorded, only a second refusal counts.
 */
export async function expireSession(refusedToken = getToken()): Promise<void> {
  const isOutdated = () => (refusedToken === undefined ? hasStoredToken() : refusedToken !== getToken())
  if (isOutdated()) return
  const interrupted = activities.find(({ continuation }) => continuation?.isUnderWay())?.continuation
  const session = interrupted && getSession()
  if (session && !(await isSessionRefused(session)))
    return log.warn('The backend refused the session during a recording, but did not when asked again')
  if (isOutdated()) return
  // Each request without a session comes here, too, and whoever is signing out knows of it.
  const isNews = hasStoredToken() && !signOutUnderWay
  detach(endActivities(true), 'end what the expired session had running')
  forgetUser(isNews)
  const message = ['Your session has expired. Please log in again.', interrupted?.afterExpiry].filter(Boolean).join(' ')
  sendToPage(getMainWindow(), IPC_CHANNELS.AUTH_SESSION_EXPIRED, { message })
}

/** Signs out if the backend does not know the user any more, for whoever cannot tell from the failure of something else. */
export async function checkSession(): Promise<void> {
  const session = getSession()
  if (session && (await isSessionRefused(session))) await expireSession(session.token)
}

async function endActivities(hasExpired: boolean): Promise<void> {
  // Requests without a session announce an expiry each time; only the first one has something to end.
  if (!hasStoredToken()) return
  // One after the other: what comes later may have to keep what an earlier one has left.
  for (const activity of activities) await endActivity(activity, hasExpired)
}

async function endActivity({ label, end }: Activity, hasExpired: boolean): Promise<void> {
  try {
    await withinLimit(RECORDING_END_LIMIT_MS, end(hasExpired))
  } catch (error) {
    log.error('Failed to %s before signing out:', label, error)
  }
}

function forgetUser(hasExpired = false): void {
  clearStoredSession()
  clearErrorReportUser()
  addAuthBreadcrumb({ message: 'logout' })
  authEmitter.emit(AUTH_EVENTS.LOGOUT, hasExpired)
}
