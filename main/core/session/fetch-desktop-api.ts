import { buildSettings } from '../build-settings.ts'
import { instrumentedFetch } from '../errors/instrumented-fetch.ts'
import { accountHeaders, type ApiSession } from './identity-headers.ts'
import { getSession } from './stored-session.ts'

const TIMEOUT_MS = 15_000

export interface DesktopApiRequest {
  /** The area of the app that asks, for error reports. */
  category: string
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE'
  /** Sent as JSON. */
  body?: object
  /** For a caller that has made sure whose session it is. */
  session?: ApiSession
  timeoutMs?: number
}

/** Asks the backend once more whether it still knows the user. Only a plain refusal counts, no failure. */
export async function isSessionRefused(session: ApiSession): Promise<boolean> {
  const request = { category: 'auth', headers: headersFor(session), signal: AbortSignal.timeout(TIMEOUT_MS) }
  const reply = await instrumentedFetch(`${buildSettings.webappUrl}/api/desktop-bff/session`, request).catch(() => undefined)
  return reply?.status === 401
}

/** Asks the backend in the name of the signed-in user, and fails when there is none. What a refusal means is for the caller to say. */
export async function fetchDesktopApi(path: string, request: DesktopApiRequest): Promise<Response> {
  const { category, method, body, session = getSession(), timeoutMs = TIMEOUT_MS } = request
  if (!session) throw new Error('No auth session')
  return await instrumentedFetch(`${buildSettings.webappUrl}/api/desktop-bff/api/v1/${path}`, {
    category,
    method,
    headers: headersFor(session),
    body: body && JSON.stringify(body),
    signal: AbortSignal.timeout(timeoutMs)
  })
}

const headersFor = (session: ApiSession) => ({
  'Content-Type': 'application/json',
  'x-client-type': 'desktop',
  ...accountHeaders(session)
})
