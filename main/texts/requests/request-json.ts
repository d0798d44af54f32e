import { fetchDesktopApi } from '../../core/session/fetch-desktop-api.ts'
import { currentAccount } from '../account.ts'
import type { RefusalError } from './api-errors.ts'
import { fetchWithTimeout } from './fetch-with-timeout.ts'

/** What the requests of one area have in common. */
export interface RequestArea {
  category: string
  RefusalError: RefusalError
  /** Whether a refusal's body is read for its code. */
  hasCodes?: boolean
  /** Set where a request that timed out may be sent again; elsewhere it is sent once and fails with the transport's error. */
  timeoutMs?: number
}

export interface JsonRequest {
  operation: string
  path: string
  /** POST where there is a body, else GET. */
  method?: 'GET' | 'POST'
  body?: object
  /** Further attempts after a time-out: one for a GET and none for a POST, unless it is said. */
  retries?: number
  /** An abort keeps the request from being sent, and fails one that is on its way as soon as the backend has answered. */
  signal?: AbortSignal | undefined
}

export class WithdrawnRequestError extends Error {
  override name = 'WithdrawnRequestError'
}

/**
 * Asks the backend in the name of the account that is signed in now. Once that account has left, the request is neither sent
 * again nor answered, so nothing that was begun for one account goes on for the next.
 */
export async function requestJson<Answer>(area: RequestArea, request: JsonRequest): Promise<Answer> {
  const { category, timeoutMs } = area
  const { operation, path, body, method = body ? 'POST' : 'GET', retries = method === 'GET' ? 1 : 0 } = request
  const account = currentAccount()
  const assertIsWanted = (): void => {
    if (request.signal?.aborted) throw new WithdrawnRequestError(`${operation} was withdrawn`)
    if (currentAccount() !== account) throw new Error('No auth session')
  }
  const send = (limitMs?: number): Promise<Response> => {
    assertIsWanted()
    return fetchDesktopApi(path, { category, method, body, timeoutMs: limitMs })
  }

  const reply = await (timeoutMs ? fetchWithTimeout({ operation, timeoutMs, retries, request: send }) : send())
  if (!reply.ok) throw new area.RefusalError({ status: reply.status, operation, code: area.hasCodes ? await readErrorCode(reply) : null })
  const answer = (await reply.json()) as Answer
  assertIsWanted()
  return answer
}

async function readErrorCode(reply: Response): Promise<string | null> {
  const body = (await reply.json().catch(() => null)) as { details?: { code?: unknown } } | null
  const code = body?.details?.code
  return typeof code === 'string' ? code : null
}
