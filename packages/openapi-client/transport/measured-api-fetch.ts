import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { getAnalyticsClient } from '../analytics/analytics-client.ts'
import { reportEvent } from '../analytics/report-event.ts'
import { buildApiRequestCompletedProps } from './api-request-completed.ts'
import { apiFetch } from './desktop-host.ts'

/** Sends a request through the main process and reports how long it took. */
export async function measuredApiFetch(request: ApiFetchRequest): Promise<ApiFetchResponse> {
  const { url, method } = request
  const start = performance.now()
  const identity = getApiRequestAnalyticsIdentity()
  try {
    const response = await apiFetch(request)
    reportApiRequestCompleted(response)
    return response
  } catch (error) {
    reportApiRequestCompleted()
    throw error
  }

  function reportApiRequestCompleted(response?: ApiFetchResponse): void {
    if (!canReportApiRequestForIdentity(identity, getApiRequestAnalyticsIdentity())) return
    reportEvent('api_request', 'completed', buildApiRequestCompletedProps({ url, method, response, durationMs: performance.now() - start }))
  }
}

/** After a sign-in or sign-out the event would count for the wrong person. A client that was only loaded meanwhile has no other. */
function canReportApiRequestForIdentity(atStart: string | null, atEnd: string | null): boolean {
  return atStart === null || atStart === atEnd
}

function getApiRequestAnalyticsIdentity(): string | null {
  try {
    return getAnalyticsClient()?.get_distinct_id() || null
  } catch {
    return null
  }
}
