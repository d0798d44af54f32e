import { API_BASE_URL } from '#packages/openapi-client/index.ts'
import type { ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { wait } from '../time/wait.ts'
import type { DesktopSession } from './desktop-session.ts'

const MAX_RETRIES = 3
const RETRY_DELAY_MS = 1000

/** The backend could not be reached. */
export class NetworkError extends Error {
  override name = 'NetworkError'

  constructor() {
    super('Network error')
  }
}

/** The backend answered with a failure of its own. */
export class ServerError extends Error {
  constructor(status: number) {
    super(`Server error: ${status}`)
  }
}

/** The backend does not know the user, or says so by mistake. */
export class UnauthorizedError extends Error {
  constructor() {
    super('Unauthorized')
  }
}

/** Counts the requests of a load. */
export interface AttemptCounter {
  count: number
}

/** Asks the backend who is signed in. When the backend itself fails it is asked again, else never. */
export async function fetchSession(counter: AttemptCounter, attempt = 0): Promise<DesktopSession> {
  counter.count++
  const response = await window.desktopBridge.apiFetch({
    url: `${API_BASE_URL}/session`,
    method: 'GET',
    headers: { 'Content-Type': 'application/json' }
  })
  if (isNetworkErrorResponse(response)) throw new NetworkError()
  if (response.ok) return toSession(JSON.parse(response.body))
  if (response.status === 401) throw new UnauthorizedError()
  if (response.status < 500) throw new Error(`Session fetch failed: ${response.status} ${response.statusText}`)
  if (attempt >= MAX_RETRIES) throw new ServerError(response.status)
  await wait(RETRY_DELAY_MS)
  return await fetchSession(counter, attempt + 1)
}

export function isNetworkErrorResponse(response: ApiFetchResponse): boolean {
  return response.isNetworkError === true
}

/** Every page reads the two ids, so an answer without them is none. */
export function toSession(answer: unknown): DesktopSession {
  const { user, organization_id } = (answer ?? {}) as Partial<DesktopSession>
  if (!isText(user?.id) || !isText(organization_id)) throw new Error('The backend named no user')
  return answer as DesktopSession
}

function isText(value: unknown): boolean {
  return typeof value === 'string' && value !== ''
}
