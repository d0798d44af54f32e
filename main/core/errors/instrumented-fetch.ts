import { network } from '../network/network.ts'
import { classifyTransientNetworkError } from './classify-network-error.ts'
import { addBreadcrumb, captureException, captureMessage } from './error-reporting.ts'
import { fetchWithinOrigin } from './fetch-within-origin.ts'
import { redactUrl } from './redact-url.ts'
import { recordSuppressedErrorReport } from './suppressed-reports.ts'

/** Request options, with the area of the app that asks. */
export interface InstrumentedRequest extends RequestInit {
  category: string
}

/**
 * The request function of every backend client in the main process. It answers and fails as `fetch` does, and leaves a trace
 * for error reports: a breadcrumb each request, a count for passing failures, a report for the others.
 */
export async function instrumentedFetch(url: string, { category, ...options }: InstrumentedRequest): Promise<Response> {
  const startedAt = performance.now()
  const request = { url: redactUrl(url), method: options.method ?? 'GET' }
  const duration = () => ({ duration_ms: Math.round(performance.now() - startedAt) })
  let reply: Response
  try {
    reply = await fetchWithinOrigin(url, options)
  } catch (error) {
    noteFailure(category, { ...request, ...duration() }, error)
    throw error
  }
  network.noteRequest(true)
  noteReply(category, { ...request, status: reply.status, ...duration() })
  return reply
}

function noteReply(category: string, request: { status: number }): void {
  const { status } = request
  if (status >= 200 && status < 300) {
    addBreadcrumb(category, { data: request })
  } else if (status >= 500) {
    captureMessage(`API ${status}`, { level: 'error', tags: { api_category: category }, contexts: { request } })
  } else if (status !== 401) {
    // What a rejected session means is for each caller to say, so 401 leaves no trace.
    addBreadcrumb(category, { level: 'warning', data: request })
    recordSuppressedErrorReport(`http_${status}`)
  }
}

function noteFailure(category: string, request: object, error: unknown): void {
  const networkError = classifyTransientNetworkError(error)
  if (networkError) {
    network.noteRequest(false)
    addBreadcrumb(category, { level: 'warning', data: { ...request, network_error: networkError } })
    recordSuppressedErrorReport(`network_${networkError}`, error)
  } else {
    captureException(error, { tags: { network: 'failed', api_category: category }, contexts: { request: { ...request } } })
  }
}
