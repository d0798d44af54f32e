import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { measuredApiFetch } from './measured-api-fetch.ts'

interface DesktopRequestInit extends RequestInit {
  timeoutMs?: number | undefined
}

const STATUSES_WITHOUT_BODY = [204, 205, 304]

/**
 * Makes a `fetch` that sends its requests through the main process, which knows the user's credentials. A request that is
 * cancelled runs to its end there, though not for ever.
 */
export function createDesktopFetch() {
  return async (input: string | URL | Request, init: DesktopRequestInit = {}): Promise<Response> => {
    const request = await toApiRequest(input, init)
    const answer = await measuredApiFetch(request)
    // What the platform's own fetch says; callers tell a lost connection by it.
    if (answer.isNetworkError) throw new TypeError('Failed to fetch', { cause: { isUnsent: answer.isUnsent } })
    return toResponse(answer, request.method)
  }
}

async function toApiRequest(input: string | URL | Request, init: DesktopRequestInit): Promise<ApiFetchRequest> {
  const request = input instanceof Request ? input : undefined
  const headers = new Headers(request?.headers)
  new Headers(init.headers).forEach((value, name) => headers.set(name, value))
  return {
    url: input instanceof Request ? input.url : String(input),
    method: init.method ?? request?.method,
    headers: Object.fromEntries(headers),
    body: init.body ? toText(init.body) : request && (await readText(request)),
    timeoutMs: init.timeoutMs
  }
}

async function readText(request: Request): Promise<string> {
  const type = request.headers.get('content-type') ?? ''
  if (request.body && !/^text\/|json/.test(type)) throw onlyText()
  return request.clone().text()
}

/** Only text crosses to the main process. Anything else would arrive as an empty object. */
function toText(body: unknown): string {
  if (typeof body === 'string') return body
  const isPlain = Array.isArray(body) || Object.getPrototypeOf(body) === Object.prototype
  if (!isPlain) throw onlyText()
  return JSON.stringify(body)
}

function onlyText(): TypeError {
  return new TypeError('A request to the backend carries text or JSON')
}

function toResponse({ status, statusText, headers, body }: ApiFetchResponse, method?: string): Response {
  const isEmpty = method?.toUpperCase() === 'HEAD' || STATUSES_WITHOUT_BODY.includes(status)
  return new Response(isEmpty ? null : body, { status, statusText, headers })
}
