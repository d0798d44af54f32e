import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import type { AuthSession } from '#shared/session/auth-session.ts'
import { detach } from '../detach.ts'
import { isNetworkError, isUnsent } from '../errors/classify-network-error.ts'
import { instrumentedFetch } from '../errors/instrumented-fetch.ts'
import { messageOf } from '../errors/message-of.ts'
import { logger } from '../log/logger.ts'
import { identityHeaders } from '../session/identity-headers.ts'
import { expireSession } from '../session/sign-out.ts'
import { getSession } from '../session/stored-session.ts'
import { hasCredentials, isOnWebApp, ALLOWED_API_HOST } from './url-allow-lists.ts'

/** A page waits for most answers, and what comes later would surprise its user. */
const TIMEOUT_MS = 30_000
/** After this Node gives up waiting for an answer by itself, unless it is told otherwise. */
const NODE_LIMIT_MS = 300_000

const log = logger.child({ service: 'ApiFetch' })

/** What the user has changed at the backend, as long as that has not answered. */
const changes = new Set<Promise<ApiFetchResponse>>()

/**
 * Sends a page's request to the backend in the name of the signed-in user, whose token leaves the main process for no other
 * place. It always answers; a token that the backend refuses ends the session.
 */
export async function apiFetch(request: ApiFetchRequest): Promise<ApiFetchResponse> {
  const answer = fetchForPage(request)
  if (request.method !== 'PATCH') return await answer
  changes.add(answer)
  try {
    return await answer
  } finally {
    changes.delete(answer)
  }
}

/** Settles when the backend has answered every change that was sent so far. */
export async function whenChangesAnswered(): Promise<void> {
  await Promise.all(changes)
}

async function fetchForPage(request: ApiFetchRequest): Promise<ApiFetchResponse> {
  if (!URL.canParse(request.url) || hasCredentials(request.url)) {
    log.warn('api:fetch rejected — invalid URL: %s', request.url)
    return refusal(400, 'Bad Request', 'invalid_url')
  }
  const url = new URL(request.url)
  if (!isOnWebApp(url)) {
    log.warn('api:fetch rejected — host not allowed: %s (allowed: %s)', url.host, ALLOWED_API_HOST)
    return refusal(403, 'Forbidden', 'host_not_allowed')
  }
  const session = getSession()
  if (!session) {
    detach(expireSession(), 'end the session')
    return refusal(401, 'Unauthorized', 'Not authenticated')
  }
  try {
    return await send(request, session)
  } catch (error) {
    log.error('API fetch error:', error)
    return isNetworkError(error)
      ? { ...refusal(0, 'Network Error', 'network_error'), isNetworkError: true, isUnsent: isUnsent(error) }
      : { ...refusal(500, 'Internal Error', messageOf(error, 'Request failed')), isNetworkError: false }
  }
}

async function send(request: ApiFetchRequest, session: AuthSession): Promise<ApiFetchResponse> {
  const { url, method, headers, body, maxBytes, timeoutMs = TIMEOUT_MS } = request
  const hasBody = body && method !== 'GET' && method !== 'HEAD'
  const reply = await instrumentedFetch(url, {
    category: 'api',
    method,
    headers: inNameOf(session, headers),
    signal: AbortSignal.timeout(timeoutMs),
    ...(timeoutMs > NODE_LIMIT_MS && { dispatcher: await patientDispatcher(timeoutMs) }),
    ...(hasBody && { body })
  })
  const text = maxBytes === undefined ? await reply.text() : await readUpTo(reply, maxBytes)
  if (reply.status === 401) detach(expireSession(session.token), 'end the session')
  if (text === undefined) return refusal(413, 'Content Too Large', 'reply_too_large')
  return { ok: reply.ok, status: reply.status, statusText: reply.statusText, headers: Object.fromEntries(reply.headers), body: text }
}

/** Over a connection of its own, since a kept one may have died in a sleep of the computer, which shows only after minutes. */
async function patientDispatcher(headersTimeout: number): Promise<NonNullable<RequestInit['dispatcher']>> {
  const { default: undici } = await import('undici')
  return new undici.Agent({ headersTimeout })
}

async function readUpTo({ body }: Response, maxBytes: number): Promise<string | undefined> {
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of (body ?? []) as AsyncIterable<Uint8Array>) {
    size += chunk.length
    if (size > maxBytes) return undefined
    chunks.push(chunk)
  }
  return new TextDecoder().decode(Buffer.concat(chunks))
}

/** The page's own headers, in which a name can be written in any case, give way. */
function inNameOf(session: AuthSession, pageHeaders: Record<string, string>): Headers {
  const headers = new Headers(pageHeaders)
  const own = { 'x-client-type': 'desktop', ...identityHeaders(session) }
  for (const [name, value] of Object.entries(own)) headers.set(name, value)
  return headers
}

function refusal(status: number, statusText: string, error: string): ApiFetchResponse {
  return { ok: false, status, statusText, headers: {}, body: JSON.stringify({ error }) }
}
