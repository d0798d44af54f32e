import { queryOptions } from '@tanstack/react-query'
import { API_BASE_URL, queryClient } from '#packages/openapi-client/index.ts'
import { wait } from '../time/wait.ts'

const REALTIME_SESSION_QUERY_KEY = ['realtime-session']
const SESSION_STALE_MS = 10 * 60_000
const RETRY_CONFIG = { MAX_ATTEMPTS: 3, BASE_DELAY_MS: 1000 }

interface RealtimeSessionAnswer {
  success?: boolean
  realtimeSessionCookie?: string
  error?: string
}

/** The backend gave no cookie. Without an answer of its own the status is 0. */
class CookieRefusal extends Error {
  readonly status: number

  constructor(message: string, status: number) {
    super(message)
    this.status = status
  }
}

/** The cookie that admits the user to the realtime rooms. Notes, chat and live insights share this one entry of the cache. */
export const realtimeSessionQuery = queryOptions({
  queryKey: REALTIME_SESSION_QUERY_KEY,
  queryFn: fetchRealtimeSessionCookie,
  staleTime: SESSION_STALE_MS,
  retry: false
})

/** A new cookie, after a room has refused the last. Everybody who uses the cookie gets it. */
export function renewRealtimeSessionCookie(): Promise<string> {
  return queryClient.fetchQuery({ ...realtimeSessionQuery, staleTime: 0 })
}

async function fetchRealtimeSessionCookie(): Promise<string> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await requestCookie()
    } catch (error) {
      if (attempt + 1 === RETRY_CONFIG.MAX_ATTEMPTS || !isRetryableError(error)) {
        console.error('useRealtimeSessionCookie: Failed', { attemptsMade: attempt + 1, error })
        const reason = error instanceof Error ? error.message : 'Unknown error'
        throw new CookieRefusal(`Failed to fetch session cookie: ${reason}`, error instanceof CookieRefusal ? error.status : 0)
      }
      await wait(RETRY_CONFIG.BASE_DELAY_MS * 2 ** attempt)
    }
  }
}

async function requestCookie(): Promise<string> {
  const { status, body } = await window.desktopBridge.apiFetch({
    url: `${API_BASE_URL}/realtime-session`,
    method: 'GET',
    headers: { 'Content-Type': 'application/json' }
  })
  const { success, realtimeSessionCookie, error } = JSON.parse(body) as RealtimeSessionAnswer
  if (success !== true || !realtimeSessionCookie) throw new CookieRefusal(error || 'Failed to get session cookie', status)
  return realtimeSessionCookie
}

function isRetryableError(error: unknown): boolean {
  return !(error instanceof CookieRefusal) || error.status === 0 || error.status >= 500
}
