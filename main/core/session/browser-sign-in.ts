import { randomUUID } from 'node:crypto'
import * as z from 'zod'
import { openUrl } from '#native/shell/open-url.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { AuthSession } from '#shared/session/auth-session.ts'
import { buildSettings } from '../build-settings.ts'
import { sendToPage } from '../channels/send-to-page.ts'
import { detach } from '../detach.ts'
import { isNetworkError } from '../errors/classify-network-error.ts'
import { addAuthBreadcrumb, setErrorReportUser } from '../errors/error-reporting.ts'
import { instrumentedFetch } from '../errors/instrumented-fetch.ts'
import { messageOf } from '../errors/message-of.ts'
import { AUTH_CLIENT } from '../identity/app-identity.ts'
import { getMainWindow } from '../main-window/current-main-window.ts'
import { showMainWindow } from '../main-window/main-window.ts'
import { settings } from '../storage.ts'
import { AUTH_EVENTS, authEmitter } from './auth-events.ts'
import { log } from './auth-log.ts'
import { whenSignedOut } from './sign-out.ts'
import { storeSession } from './stored-session.ts'

const PENDING_STATE = 'auth.pending_state'
const EXCHANGE_LIMIT_MS = 30_000

const unsealedToken = z.object({
  token: z.string().min(1),
  user_id: z.string().min(1),
  organization_id: z.string().min(1),
  user_email: z.string()
})

let latestExchange = 0

/** Begins a sign-in: the web app's page does the rest and comes back with a link. Only the sign-in begun last can be completed. */
export async function openLoginInBrowser(): Promise<void> {
  const state = randomUUID()
  settings().set(PENDING_STATE, state)
  const query = new URLSearchParams({ state, client: AUTH_CLIENT })
  try {
    await openUrl(`${buildSettings.webappUrl}/desktop-auth?${query.toString()}`, () => reportFailure('No browser opened.'))
  } catch (error) {
    log.error('Failed to open the sign-in page:', error)
    throw error
  }
}

/** Takes the link with which the browser hands back a sign-in. Answers whether it was one that this app had begun. */
export async function handleAuthCallback(link: string): Promise<boolean> {
  try {
    const { host, searchParams } = new URL(link)
    if (host !== 'auth-callback') return false
    const sealed = searchParams.get('sealed')
    if (!takePendingState(searchParams.get('state'))) {
      reportFailure('Authentication security validation failed')
      return false
    }
    if (!sealed) {
      log.error('Missing sealed token in auth callback')
      reportFailure('Invalid authentication response')
      return false
    }
    await exchangeSealedToken(sealed)
    return true
  } catch (error) {
    log.error('Failed to handle auth callback:', error)
    reportFailure(messageOf(error, 'Authentication callback failed'))
    return false
  }
}

/** A state is good for one link, whatever comes of it. */
function takePendingState(state: string | null): boolean {
  const pendingState = settings().get(PENDING_STATE)
  settings().delete(PENDING_STATE)
  if (state && state === pendingState) return true
  log.error('State mismatch - possible CSRF attack', { hasState: !!state, hasPendingState: !!pendingState, statesMatch: false })
  return false
}

async function exchangeSealedToken(sealed: string): Promise<void> {
  const exchange = ++latestExchange
  const isOutdated = () => exchange !== latestExchange
  let session: AuthSession
  try {
    session = await unseal(sealed)
    await whenSignedOut()
    if (isOutdated()) return log.warn('A sign-in that was overtaken by a later one is dropped')
    storeSession(session)
  } catch (error) {
    log.error('Failed to exchange sealed token:', error)
    const reason = isNetworkError(error)
      ? 'Kiroa could not be reached. Is this computer online?'
      : messageOf(error, 'Token exchange failed')
    if (!isOutdated()) reportFailure(reason)
    return
  }
  welcome(session)
}

async function unseal(sealed: string): Promise<AuthSession> {
  const reply = await instrumentedFetch(`${buildSettings.webappUrl}/api/auth/desktop-token-unseal`, {
    category: 'auth',
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ sealed }),
    signal: AbortSignal.timeout(EXCHANGE_LIMIT_MS)
  })
  const body: unknown = await reply.json()
  const refusal = 'Failed to unseal token'
  if (!reply.ok) throw new Error(z.object({ error: z.string().min(1) }).safeParse(body).data?.error ?? refusal)
  const unsealed = unsealedToken.safeParse(body).data
  if (!unsealed) throw new Error(refusal)
  return { token: unsealed.token, userId: unsealed.user_id, orgId: unsealed.organization_id, userEmail: unsealed.user_email }
}

function welcome(session: AuthSession): void {
  const { userId, orgId, userEmail } = session
  setErrorReportUser(session)
  addAuthBreadcrumb({ message: 'login_success' })
  sendToPage(getMainWindow(), IPC_CHANNELS.AUTH_SUCCESS, { userId, orgId, userEmail })
  authEmitter.emit(AUTH_EVENTS.LOGIN_SUCCESS)
  if (getMainWindow()) detach(showMainWindow(), 'show the main window')
}

function reportFailure(error: string): void {
  sendToPage(getMainWindow(), IPC_CHANNELS.AUTH_ERROR, { error })
}
